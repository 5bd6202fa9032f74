/**
 * Japanese text for writing shaders, importing them and naming their edits in the history. In the
 * hints, params.<name> and input_<name>(uv) are code the user types, with <name> standing for the
 * chosen name; they must stay untranslated and are not markup tags. The delete text warns that the
 * shader is also taken out wherever it is used, unlike the plain remove label.
 */
export const shaderEditor = {
  title: 'シェーダー {{name}}',
  shaderName: 'シェーダー名',
  code: 'コード',
  save: '保存',
  duplicate: '複製',
  reorder: '{{name}}を移動',
  remove: '{{name}}を削除',
  controls: {
    title: 'コントロール',
    hint: 'インスペクタに表示されます。コードからは params.<name> で読み取ります。',
    empty: 'コントロールはまだありません。',
    add: 'コントロールを追加',
    type: '種類',
    min: '最小',
    max: '最大',
    default: '初期値',
    types: {
      number: '数値',
      int: '整数',
      angle: '角度',
      color: 'カラー',
      point: '位置',
      checkbox: 'チェックボックス',
      select: '選択',
    },
  },
  inputs: {
    title: '入力',
    hint: 'ほかのレイヤーです。コードからは input_<name>(uv) で読み取ります。',
    empty: 'ほかのレイヤーは読み取りません。',
    add: '入力を追加',
    required: 'レイヤーが必要',
    consume: '元のレイヤーを隠す',
    wrap: {
      label: '端の外側',
      clamp: '端を引き伸ばす',
      repeat: '繰り返す',
      mirror: '反転して繰り返す',
    },
    filter: {
      label: '拡大縮小',
      linear: '滑らか',
      nearest: 'ピクセルを保つ',
    },
  },
  uses: {
    title: '使用箇所',
    empty: 'このシェーダーを使っているレイヤーはまだありません。',
    fork: 'このレイヤー用にコピーを作成',
  },
  kinds: {
    effect: 'エフェクト',
    generator: 'レイヤー',
    transition: 'トランジション',
  },
  own: 'このプロジェクト',
  delete: '{{name}}を削除（使用箇所からも取り除く）',
  starter: {
    effectName: 'マイシェーダー',
  },
  leave: {
    title: '保存せずに閉じますか？',
    text: 'シェーダーがまだ描画されないため、変更を保存できません。',
    stay: '編集を続ける',
    discard: '変更を破棄',
  },
}

/**
 * Text for bringing in shader code from elsewhere, with its origin: licence, author and link.
 */
export const shaderImport = {
  title: 'シェーダーを読み込む',
  dialect: 'コードの種類',
  useAs: '用途',
  source: 'コード',
  paste: 'ここにコードを貼り付け',
  name: '名前',
  license: 'ライセンス',
  author: '作者',
  url: 'リンク',
  use: '読み込む',
  replace: 'シェーダーを置き換える',
}

/**
 * These keys are action names, so their spelling must match the recorded action exactly. Creating
 * an effect and creating a transition share one label, which makes the two entries look alike to
 * the user.
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'シェーダーレイヤーを追加',
  APPLY_LIBRARY_SHADER: 'シェーダーを適用',
  CREATE_SHADER_EFFECT: '新規シェーダー',
  CREATE_SHADER_TRANSITION: '新規シェーダー',
  SET_LIBRARY_TRANSITION: 'トランジションのシェーダーを変更',
}

export default { history, shaderEditor, shaderImport }
