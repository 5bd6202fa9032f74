/**
 * English texts for a color picker; a label of "Fill" makes open read "Fill: pick".
 */
export default {
  colorPicker: {
    open: '{{label}}: pick',
    area: 'Saturation and brightness',
    hue: 'Hue',
    opacity: 'Opacity',
    eyedropper: 'Pick a color from the screen',
  },
}
