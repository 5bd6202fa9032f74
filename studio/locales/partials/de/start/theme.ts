/**
 * Names the light, dark and system appearance choices in German.
 */
export default {
  theme: {
    label: 'Darstellung',
    light: 'Hell',
    dark: 'Dunkel',
    system: 'System',
  },
}
