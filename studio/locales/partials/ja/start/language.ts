/**
 * Japanese text for switching language, including when loading one fails.
 */
export default {
  language: {
    label: '言語',
    ariaLabel: '言語を変更',
    failed: '言語を読み込めませんでした',
  },
}
