/**
 * Labels the French choice between light, dark and system appearance.
 */
export default {
  theme: {
    label: 'Apparence',
    light: 'Clair',
    dark: 'Sombre',
    system: 'Système',
  },
}
