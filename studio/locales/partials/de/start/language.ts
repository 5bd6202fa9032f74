/**
 * Labels the language choice in German, including its load failure.
 */
export default {
  language: {
    label: 'Sprache',
    ariaLabel: 'Sprache ändern',
    failed: 'Die Sprache konnte nicht geladen werden',
  },
}
