/**
 * Simplified Chinese text for timeline markers and the triggers attached to them. Both
 * triggerCount forms read alike because Chinese nouns do not change with number, so 1 and 3 differ
 * only in the digit shown.
 */
export const timeline = {
  markers: {
    title: '标记',
    add: '添加标记',
    addOnClip: '在片段上添加标记',
    previous: '上一个标记',
    next: '下一个标记',
    edit: '编辑标记',
    empty: '还没有标记。添加标记可记录某个时刻，或在该处触发动作。',
    onClip: '位于片段上',
    noClip: '此标记下方没有片段',
    triggerCount_one: '{{count}} 个触发器',
    triggerCount_other: '{{count}} 个触发器',
    note: '注释',
    notePlaceholder: '这里发生了什么？',
    length: '时长',
    seconds: '秒',
    triggers: '触发器',
    noTriggers: '这里还没有触发任何动作。触发器会随标记一起移动。',
    addTrigger: '添加触发器',
    removeTrigger: '移除触发器',
    does: '动作',
    layer: '图层',
    noLayers: '没有可用于此动作的图层',
    missingLayer: '图层已被删除',
    scale: '缩放',
    sceneTime: '场景中的时间',
    beatName: '节拍',
    beatPlaceholder: '场景时间线上的标签，或任意名称',
    tierLabel: '强调',
    tier: { primary: '一级', secondary: '二级', accent: '三级' },
    kind: {
      beat: '启动场景的节拍',
      zoom: '放大画面',
      emphasis: '强调字词',
      cut: '保持剪接',
      accent: '播放声音',
    },
  },
}

/**
 * Names for the marker shortcuts, placed under the same settings.hotkeys path that editor-shell.ts
 * uses, so the two need a deep merge.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: { addClipMarker: '在播放头处的片段上添加标记', removeMarker: '移除标记' },
    },
  },
}

/**
 * Labels for marking bars and beats sit under audio analysis, not timeline.
 */
export const editor = { audioAnalysis: { markBars: '标记小节', markBeats: '标记节拍' } }

export default { timeline, projects, editor }
