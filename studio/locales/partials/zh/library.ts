/**
 * Simplified Chinese text for the library of looks, text styles, fills, animations and
 * transitions. Under parts, carried labels what a preset includes and left what stays with the
 * clip. Direction keys such as from-left are identifiers and stay untranslated.
 */
export default {
  library: {
    search: '搜索资源库',
    none: '未找到“{{query}}”。',
    sampleText: '你的标题',
    newText: '在此输入文字',
    noCut: '转场需要两个相邻的片段。',
    looks: '风格',
    saved: '已保存',
    save: '保存',
    rename: '重命名',
    savedFor: '保存内容',
    design: '设计',
    textStyles: {
      essential: '基础',
      broadcast: '广播电视',
      editorial: '编辑版式',
      launch: '发布',
      social: '社交媒体',
    },
    fills: {
      title: '背景',
      solid: '纯色',
      gradient: '渐变',
    },
    animated: {
      text: '文本',
      motion: '片段',
    },
    parts: {
      carried: '包含在预设中',
      left: '保留在片段中',
    },
    direction: '方向',
    directions: {
      'from-left': '从左侧',
      'from-right': '从右侧',
      'from-top': '从上方',
      'from-bottom': '从下方',
    },
    pace: '节奏',
    linear: '匀速',
  },
}
