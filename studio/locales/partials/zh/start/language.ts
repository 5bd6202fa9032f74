/**
 * Holds the Chinese texts for choosing a language, under language.
 */
export default {
  language: {
    label: '语言',
    ariaLabel: '更改语言',
    failed: '无法加载语言',
  },
}
