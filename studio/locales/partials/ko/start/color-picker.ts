/**
 * Korean labels for a colour picker; open starts with {{label}}.
 */
export default {
  colorPicker: {
    open: '{{label}}: 선택',
    area: '채도와 밝기',
    hue: '색조',
    opacity: '불투명도',
    eyedropper: '화면에서 색상 선택',
  },
}
