/**
 * Labels the French language switch and its loading failure.
 */
export default {
  language: {
    label: 'Langue',
    ariaLabel: 'Changer la langue',
    failed: 'Impossible de charger la langue',
  },
}
