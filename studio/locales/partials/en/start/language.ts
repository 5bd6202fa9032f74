/**
 * English texts for choosing the interface language, including a failed load.
 */
export default {
  language: {
    label: 'Language',
    ariaLabel: 'Change the language',
    failed: 'The language could not be loaded',
  },
}
