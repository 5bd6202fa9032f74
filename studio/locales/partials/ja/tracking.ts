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
  clipChanged: 'その間にクリップが変更、削除、またはロックされました。もう一度お試しください。',
  stopFollowing: '追従をやめる',
  bakeFollow: '追従をキーフレームに変換',
  noScenes: 'シーンの切り替わりは見つかりませんでした',
  reframe: {
    title: 'キャンバスに合わせてリフレーム',
    center: '中央を保つ',
    faces: '顔を画面内に保つ',
    track: '{{name}}を画面内に保つ',
    clicks: 'クリック位置にズーム',
    task: '{{name}}をリフレーム中',
  },
  kinds: {
    point: 'ポイント',
    plane: '平面',
    object: 'オブジェクト',
    face: '顔',
    hand: '手',
  },
}

const history = { REFRAME_CLIP: 'クリップをリフレーム', ZOOM_ON_CURSOR: 'カーソルにズーム' }

export default { tracking, history }
