/**
 * Simplified Chinese text for the motion panel: layer parenting, retiming and keyframe ranges.
 * Each range pair shares one wording, as Chinese has no plural ending; a count of 5 gives “5 帧”.
 */
const editor = {
  compose: {
    title: '动效',
    rename: '重命名',
    duplicate: '创建副本',
    copy: '复制',
    paste: '粘贴',
    parent: '父级',
    noParent: '无',
    parentWhip: '拖到此图层要跟随的图层上',
    unparentHint: '按住 Ctrl 单击可移除父级。',
    retimeStart: '从第一个关键帧调整时间',
    retimeEnd: '从最后一个关键帧调整时间',
    rangeFrames_one: '{{count}} 帧',
    rangeFrames_other: '{{count}} 帧',
    rangeKeys_one: '{{count}} 个关键帧',
    rangeKeys_other: '{{count}} 个关键帧',
    rangeLayers_one: '{{count}} 个图层',
    rangeLayers_other: '{{count}} 个图层',
    showWhole: '显示整个时间线',
    linkAxes: '链接{{label}}的轴',
    unlinkAxes: '取消链接{{label}}的轴',
    noKeys: '还没有关键帧。',
  },
}

export default { editor }
