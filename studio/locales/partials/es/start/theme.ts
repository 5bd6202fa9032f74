/**
 * Spanish wording for choosing a light, dark or system appearance.
 */
export default {
  theme: {
    label: 'Apariencia',
    light: 'Claro',
    dark: 'Oscuro',
    system: 'Sistema',
  },
}
