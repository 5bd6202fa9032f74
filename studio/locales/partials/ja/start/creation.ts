/**
 * Japanese question inviting the user to choose what to make today.
 */
export default {
  creation: {
    title: '今日は何を作りますか？',
  },
}
