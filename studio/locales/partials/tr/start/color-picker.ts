/**
 * Turkish labels for the colour picker; open puts the field's name before a colon, so it needs no
 * suffix.
 */
export default {
  colorPicker: {
    open: '{{label}}: seç',
    area: 'Doygunluk ve parlaklık',
    hue: 'Ton',
    opacity: 'Opaklık',
    eyedropper: 'Ekrandan renk seç',
  },
}
