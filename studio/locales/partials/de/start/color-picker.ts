/**
 * Names the colour picker's controls in German; open puts the field's label first.
 */
export default {
  colorPicker: {
    open: '{{label}}: wählen',
    area: 'Sättigung und Helligkeit',
    hue: 'Farbton',
    opacity: 'Deckkraft',
    eyedropper: 'Farbe vom Bildschirm aufnehmen',
  },
}
