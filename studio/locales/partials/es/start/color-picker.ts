/**
 * Spanish color picker wording, where open puts the field's {{label}} before the action.
 */
export default {
  colorPicker: {
    open: '{{label}}: elegir',
    area: 'Saturación y brillo',
    hue: 'Tono',
    opacity: 'Opacidad',
    eyedropper: 'Elegir un color de la pantalla',
  },
}
