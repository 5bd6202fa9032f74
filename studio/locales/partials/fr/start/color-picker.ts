/**
 * Labels the French colour picker; open puts the caller's label before the action.
 */
export default {
  colorPicker: {
    open: '{{label}} : choisir',
    area: 'Saturation et luminosité',
    hue: 'Teinte',
    opacity: 'Opacité',
    eyedropper: 'Prélever une couleur à l’écran',
  },
}
