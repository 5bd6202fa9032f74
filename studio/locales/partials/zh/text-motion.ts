/**
 * Holds the Chinese texts for text animation: when it plays, in which order and by which unit. The
 * key whole-clip needs its quotes because of the hyphen.
 */
export default {
  textMotion: {
    sectionTitle: '文字动画',
    hint: '文字可按字符、单词或行运动。入场和出场在片段的首尾播放，循环在两者之间播放。',
    slots: {
      in: '入场',
      out: '出场',
      loop: '循环',
    },
    duration: '时长',
    stagger: '延迟',
    intensity: '强度',
    order: '顺序',
    orders: {
      forward: '从头到尾',
      backward: '从尾到头',
      center: '从中间开始',
      random: '随机',
    },
    removePreset: '移除“{{name}}”',
    unit: '运动单位',
    units: {
      character: '字符',
      word: '单词',
      line: '行',
      'whole-clip': '整段文本',
    },
  },
}
