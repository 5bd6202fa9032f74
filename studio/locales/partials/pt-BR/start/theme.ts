/**
 * Brazilian Portuguese names for the light, dark and system appearance choices.
 */
export default {
  theme: {
    label: 'Aparência',
    light: 'Claro',
    dark: 'Escuro',
    system: 'Sistema',
  },
}
