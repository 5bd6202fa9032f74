/**
 * Japanese labels for picking a colour by area, hue, opacity or eyedropper.
 */
export default {
  colorPicker: {
    open: '{{label}}：選択',
    area: '彩度と明るさ',
    hue: '色相',
    opacity: '不透明度',
    eyedropper: '画面から色を取得',
  },
}
