/**
 * Japanese text for the library, covering search, saved presets, style groups and transition
 * settings. The two parts labels are a pair: one heads what a preset carries with it, the other
 * what stays on the clip. The direction labels name where movement comes from, so 'from-left'
 * reads 左から, not "to the left".
 */
export default {
  library: {
    search: 'ライブラリを検索',
    none: '「{{query}}」に一致するものはありません。',
    sampleText: 'タイトル',
    newText: 'テキストを入力',
    noCut: 'トランジションには隣り合う2つのクリップが必要です。',
    looks: 'ルック',
    saved: '保存済み',
    save: '保存',
    rename: '名前を変更',
    savedFor: '保存する対象',
    design: 'デザイン',
    textStyles: {
      essential: '基本',
      broadcast: '放送',
      editorial: 'エディトリアル',
      launch: 'ローンチ',
      social: 'ソーシャル',
    },
    fills: {
      title: '背景',
      solid: '単色',
      gradient: 'グラデーション',
    },
    animated: {
      text: 'テキスト',
      motion: 'クリップ',
    },
    parts: {
      carried: 'プリセットに含まれるもの',
      left: 'クリップに残るもの',
    },
    direction: '方向',
    directions: {
      'from-left': '左から',
      'from-right': '右から',
      'from-top': '上から',
      'from-bottom': '下から',
    },
    pace: '緩急',
    linear: '一定',
  },
}
