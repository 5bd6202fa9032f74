/**
 * Korean heading that asks what to make today.
 */
export default {
  creation: {
    title: '오늘은 무엇을 만들어 볼까요?',
  },
}
