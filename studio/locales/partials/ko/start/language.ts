/**
 * Korean text for switching language, including a failed load.
 */
export default {
  language: {
    label: '언어',
    ariaLabel: '언어 변경',
    failed: '언어를 불러오지 못했습니다',
  },
}
