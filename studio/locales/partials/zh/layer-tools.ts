/**
 * Simplified Chinese text for protecting layers from the agent, composition controls and the
 * equalizer. Keys under bands and types are identifiers; hyphenated ones such as high-pass need
 * their quotes. The reset strings restore the agent's version, not a default, and should keep
 * saying so.
 */
export const editor = {
  agentSection: {
    title: '智能体',
    protect: '防止智能体修改',
    changed: '已手动更改',
    reset: '将{{name}}恢复为智能体制作的样子',
    resetAll: '全部恢复为智能体制作的样子',
  },
  canvasPanel: {
    addControl: '添加控件',
    controlsHint: '播放此合成的每个剪辑都可以使用不同的文字和颜色，可更改的项列在这里。',
  },
  addLayer: { Composition: '合成', existingComposition: '已有合成' },
  audioEq: {
    title: '均衡器',
    enabled: '开启',
    curve: '频率响应',
    band: '频段',
    type: '滤波器',
    frequency: '频率',
    slope: '斜率',
    gain: '增益',
    q: 'Q 值',
    mid: '中频增益',
    output: '输出增益',
    bands: {
      band1: '最低频段',
      low: '低频段',
      lowMid: '中低频段',
      highMid: '中高频段',
      high: '高频段',
      band6: '最高频段',
    },
    types: {
      'high-pass': '高通',
      'low-pass': '低通',
      peaking: '峰值',
      notch: '陷波',
      'low-shelf': '低频搁架',
      'high-shelf': '高频搁架',
    },
  },
}

export default { editor }
