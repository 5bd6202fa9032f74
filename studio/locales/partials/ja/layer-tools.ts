/**
 * Japanese labels for three layer tools and the equalizer: resetting manual changes back to what
 * the agent made, adding controls to a composition, and adding composition layers. Under audioEq,
 * the keys of bands run from lowest to highest frequency, while the hyphenated keys of types are
 * filter names. Only the values are translated; the keys are what lookups match on.
 */
export const editor = {
  agentSection: {
    title: 'エージェント',
    protect: 'エージェントから保護',
    changed: '手動で変更済み',
    reset: '{{name}}をエージェントが作った状態に戻す',
    resetAll: 'すべてをエージェントが作った状態に戻す',
  },
  canvasPanel: {
    addControl: 'コントロールを追加',
    controlsHint: 'ここにあるテキストと色は、このコンポジションを再生するクリップごとに変えられます。',
  },
  addLayer: { Composition: 'コンポジション', existingComposition: '既存のコンポジション' },
  audioEq: {
    title: 'イコライザー',
    enabled: 'オン',
    curve: '周波数特性',
    band: 'バンド',
    type: 'フィルター',
    frequency: '周波数',
    slope: 'スロープ',
    gain: 'ゲイン',
    q: 'Q値',
    mid: '中域ゲイン',
    output: '出力ゲイン',
    bands: {
      band1: '最低域',
      low: '低域',
      lowMid: '中低域',
      highMid: '中高域',
      high: '高域',
      band6: '最高域',
    },
    types: {
      'high-pass': 'ハイパス',
      'low-pass': 'ローパス',
      peaking: 'ピーク',
      notch: 'ノッチ',
      'low-shelf': 'ローシェルフ',
      'high-shelf': 'ハイシェルフ',
    },
  },
}

export default { editor }
