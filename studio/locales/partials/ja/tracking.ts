const tracking = {
  title: 'モーショントラッキング',
  point: 'ポイント…',
  object: 'オブジェクト…',
  cutOut: '切り抜いた部分',
  remove: '{{name}}を削除',
  drawBox: 'トラッキングする対象をドラッグして囲んでください',
  task: '{{name}}をトラッキング中',
  done: '{{name}}のトラッキングが完了しました',
  doneHint: 'タイトルやほかのレイヤーのメニューから追従させることができます。',
  clipGone: 'トラッキング中にクリップが削除またはロックされました。',
  stopFollowing: '追従をやめる',
  bakeFollow: '追従をキーフレームに変換',
  kinds: {
    point: 'ポイント',
    plane: '平面',
    object: 'オブジェクト',
    face: '顔',
    hand: '手',
  },
}

export default { tracking }
