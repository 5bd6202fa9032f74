/**
 * Supplies the Japanese text of the colour grading panel. The degree and percent signs are part of
 * the strings, so callers pass bare numbers: hue 30 and amount 50 give "色相 30°、強さ 50%". Only the
 * default export is offered, nested under editor.
 */
const colorPanel = {
  nothingSelected: 'グレーディングするクリップを選択してください',
  clips: 'クリップ',
  panes: {
    wheels: 'ホイール',
    curves: 'カーブ',
    looks: 'ルック',
  },
  wheelValue: '色相 {{hue}}°、強さ {{amount}}%',
  level: '{{label}}のレベル',
  channel: 'チャンネル',
  channels: {
    master: 'マスター',
    red: 'レッド',
    green: 'グリーン',
    blue: 'ブルー',
  },
  curvePoint: '入力 {{input}}%、出力 {{output}}%',
  suggestedLooks: 'この映像におすすめ',
  otherLooks: 'その他のルック',
  balance: '自動でバランス調整',
  importLut: 'LUTを読み込む…',
  importLutFailed: '「{{name}}」を読み込めませんでした',
  clear: 'グレードを削除',
  scopes: {
    waveform: '波形',
    parade: 'パレード',
    vectorscope: 'ベクトルスコープ',
    histogram: 'ヒストグラム',
    skin: '肌',
  },
}

export default { editor: { colorPanel } }
