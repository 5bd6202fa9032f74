/**
 * Holds the Chinese labels of the colour picker, found under colorPicker.
 */
export default {
  colorPicker: {
    open: '{{label}}：选取',
    area: '饱和度和亮度',
    hue: '色相',
    opacity: '不透明度',
    eyedropper: '从屏幕上吸取颜色',
  },
}
