/**
 * Turkish names for the light, dark and system appearance choices.
 */
export default {
  theme: {
    label: 'Görünüm',
    light: 'Açık',
    dark: 'Koyu',
    system: 'Sistem',
  },
}
