/**
 * Japanese texts for motion tracking, stabilizing and reframing a clip, plus undo labels for the
 * related actions. Three task messages, for tracking, steady and reframe, take the clip or target
 * as {{name}}.
 */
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
  steady: {
    title: '手ぶれ補正',
    start: '手ぶれを補正',
    measuring: 'カメラの動きを解析中…',
    task: '{{name}}の手ぶれを補正中',
    strength: '強さ',
    mode: { title: 'カメラ', smooth: '滑らかな動き', locked: '動きなし' },
    crop: { title: '端', auto: '隠す', none: '表示' },
    remove: '手ぶれ補正を解除',
    solved: 'このクリップのカメラに合わせて配置したレイヤーがあり、補正前の映像に合っています。',
  },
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

/**
 * Keys are upper-case action names and have to match the identifiers used for lookup letter for
 * letter; only the values are translatable.
 */
const history = {
  STABILIZE_CLIP: '手ぶれを補正',
  REFRAME_CLIP: 'クリップをリフレーム',
  ZOOM_ON_CURSOR: 'カーソルにズーム',
}

/**
 * The const names become the top-level keys, so renaming either one moves its texts to another
 * path.
 */
export default { tracking, history }
