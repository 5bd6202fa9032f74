export const preview = {
  zoom: { auto: '全体表示', tooltip: 'ズーム：{{label}}', ariaLabel: 'プレビューのズーム：{{label}}' },
  motionSketch: {
    start: 'モーションスケッチ',
    hint: '再生中にレイヤーをドラッグすると、その軌跡が記録されます。',
  },
  graphicParts: { typeWords: '文字' },
  blocked: {
    trackLocked: 'このレイヤーのトラックはロックされています',
    driven: 'エクスプレッションまたはリンクがこのレイヤーを動かしています',
  },
  source: {
    label: 'ソースモニター',
    open: 'ソースモニターで開く',
    range: 'マークした長さ',
    insert: '再生ヘッドの位置にインサート',
    overwrite: '再生ヘッドの位置に上書き',
  },
  sourceEdit: { inserted: 'インサート編集を適用しました', overwritten: '上書き編集を適用しました' },
}

export const player = {
  pause: '一時停止',
  play: '再生',
  position: '位置',
  controls: '再生コントロール',
  duration: 'デュレーション',
}

export default { preview, player }
