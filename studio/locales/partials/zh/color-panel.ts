/**
 * Simplified Chinese text for the color grading panel. Units are part of the strings, so callers
 * pass bare numbers: hue 30 and amount 50 give “色相 30°，强度 50%”.
 */
const colorPanel = {
  nothingSelected: '选择一个片段进行调色',
  clips: '片段',
  panes: {
    wheels: '色轮',
    curves: '曲线',
    looks: '风格',
  },
  wheelValue: '色相 {{hue}}°，强度 {{amount}}%',
  level: '{{label}}电平',
  channel: '通道',
  channels: {
    master: '主通道',
    red: '红',
    green: '绿',
    blue: '蓝',
  },
  curvePoint: '输入 {{input}}%，输出 {{output}}%',
  suggestedLooks: '适合此画面',
  otherLooks: '更多风格',
  balance: '自动平衡',
  importLut: '导入 LUT…',
  importLutFailed: '无法读取“{{name}}”',
  clear: '移除调色',
  scopes: {
    waveform: '波形图',
    parade: '分量图',
    vectorscope: '矢量图',
    histogram: '直方图',
    skin: '肤色',
  },
}

/**
 * Nested under editor, so lookup paths start with editor.colorPanel.
 */
export default { editor: { colorPanel } }
