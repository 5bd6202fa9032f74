/**
 * Brazilian Portuguese labels for choosing a colour; open puts the supplied label first, so "Cor"
 * gives "Cor: escolher".
 */
export default {
  colorPicker: {
    open: '{{label}}: escolher',
    area: 'Saturação e brilho',
    hue: 'Matiz',
    opacity: 'Opacidade',
    eyedropper: 'Escolher uma cor da tela',
  },
}
