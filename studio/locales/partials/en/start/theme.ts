/**
 * English texts for the appearance setting, with light, dark and system choices.
 */
export default {
  theme: {
    label: 'Appearance',
    light: 'Light',
    dark: 'Dark',
    system: 'System',
  },
}
