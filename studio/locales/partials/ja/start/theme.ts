/**
 * Japanese names for the light, dark and system appearance choices.
 */
export default {
  theme: {
    label: '外観',
    light: 'ライト',
    dark: 'ダーク',
    system: 'システム',
  },
}
