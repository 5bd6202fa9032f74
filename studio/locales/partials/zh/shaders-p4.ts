/**
 * Holds the Chinese texts for the passes of a shader. In the hint, pass_<name>(uv) is code that
 * people type, so it stays untranslated.
 */
export const shaderEditor = {
  passes: {
    title: '通道',
    hint: '每个通道对应上方代码中的一个函数。通道按顺序运行，后面的通道可用 pass_<name>(uv) 读取前面的通道。最后一个通道就是图层的画面。',
    result: '结果',
    kindLabel: '种类',
    kind: { fragment: '片元', compute: '计算' },
    scaleLabel: '大小',
    scaleFull: '完整',
    scaleHalf: '二分之一',
    scaleQuarter: '四分之一',
    regionWidth: '区域宽度',
    regionHeight: '区域高度',
    showCode: '显示代码',
    add: { fragment: '添加片元通道', compute: '添加计算通道' },
    reorder: '移动通道 {{index}}',
    remove: '移除通道 {{index}}',
  },
}

/**
 * The wrapper supplies the first word of the keys, as in shaderEditor.passes.title.
 */
export default { shaderEditor }
