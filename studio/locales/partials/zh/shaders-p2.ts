/**
 * Adds the Chinese states of a shader, its field labels and the messages for undo across
 * timelines. This shaderEditor joins the one in shader-editor.ts, so uses.inComposition lands
 * beside uses.title there.
 */
export const shaderEditor = {
  newShader: '新建着色器',
  editShader: '编辑着色器',
  library: { duplicate: '复制到此项目' },
  field: {
    name: '代码中的名称',
    label: '标签',
    labelPlaceholder: '与代码中相同',
    description: '说明',
    options: '选项',
  },
  issues: '问题',
  status: {
    compiling: '正在编译…',
    errors_one: '{{count}} 个错误',
    errors_other: '{{count}} 个错误',
    quarantined: '已停止：它占住了显卡',
    off: '已关闭',
    tooSlow: '过慢：每帧约 {{ms}} 毫秒',
    heavy: '负荷较重：每帧约 {{ms}} 毫秒',
    ready: '就绪',
  },
  uses: { inComposition: '在另一条时间线中' },
}

/**
 * The same six texts stand in timeline-history.ts. Both merge under one key and the later file
 * wins, so change them together.
 */
export const timelineHistory = {
  undoRefused:
    '无法继续撤销。在此步骤之后，“{{timeline}}”中的一项更改影响了这条时间线。请先在那里撤销该更改。',
  redoRefused:
    '无法继续重做。在撤销此步骤之后，“{{timeline}}”中的一项更改影响了这条时间线。请先在那里撤销该更改。',
  undoOver: '已撤销。之后在“{{timeline}}”中所做的一项更改已无法在那里撤销，因此在这里一并撤销。',
  redoOver: '已重做。撤销此步骤之后，在“{{timeline}}”中所做的一项更改已无法在那里撤销，现由此步骤取代。',
  mainTimeline: '主时间线',
  anotherTimeline: '已删除的时间线',
}

export default { shaderEditor, timelineHistory }
