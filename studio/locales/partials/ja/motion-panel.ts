/**
 * Japanese text for the motion panel: layer parenting, stretching keyframes from either end, and
 * selection counts. The counter word changes with what is counted, so frames, keyframes and layers
 * need separate strings, while each _one and _other pair reads the same.
 */
const editor = {
  compose: {
    title: 'モーション',
    rename: '名前を変更',
    duplicate: '複製',
    copy: 'コピー',
    paste: 'ペースト',
    parent: '親',
    noParent: 'なし',
    parentWhip: '追従先のレイヤーまでドラッグ',
    unparentHint: 'Ctrl+クリックで親を外します。',
    retimeStart: '最初のキーフレームから伸縮',
    retimeEnd: '最後のキーフレームから伸縮',
    rangeFrames_one: '{{count}}フレーム',
    rangeFrames_other: '{{count}}フレーム',
    rangeKeys_one: 'キーフレーム{{count}}個',
    rangeKeys_other: 'キーフレーム{{count}}個',
    rangeLayers_one: 'レイヤー{{count}}枚',
    rangeLayers_other: 'レイヤー{{count}}枚',
    showWhole: 'タイムライン全体を表示',
    linkAxes: '{{label}}の軸をリンク',
    unlinkAxes: '{{label}}の軸のリンクを解除',
    noKeys: 'キーフレームはまだありません。',
  },
}

export default { editor }
