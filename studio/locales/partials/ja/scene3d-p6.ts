/**
 * Japanese text for 3D views, transform handles and camera tools. In the triangles strings, the
 * plural suffix is chosen by a count but the sentence prints {{triangles}}, so callers need to
 * supply both: the number that selects and the text that appears.
 */
export const scene3d = {
  view: {
    camera: 'アクティブカメラ',
    top: 'トップ',
    front: 'フロント',
    left: 'レフト',
    custom: 'カスタムビュー',
  },
  toolbar: { label: '3Dビュー', view: 'ビュー', frameSelected: '選択範囲を画面に収める' },
  gizmo: {
    move: '移動',
    rotate: '回転',
    scale: 'スケール',
    options: '軸と回転',
    axes: '軸',
    localAxes: 'ローカル',
    worldAxes: 'ワールド',
    turnInto: '回転操作で変わる値',
    rotation: '回転',
    orientation: '方向',
  },
  tool: {
    orbit: '周回',
    pan: 'パン',
    dolly: 'ドリー',
    needsCamera: 'ビューを動かすにはカメラを追加してください',
  },
  library: {
    triangles_one: '{{triangles}}ポリゴン',
    triangles_other: '{{triangles}}ポリゴン',
    trianglesFull_one: '{{triangles}}ポリゴン',
    trianglesFull_other: '{{triangles}}ポリゴン',
  },
  create: {
    extrude: '押し出し',
    extrudeHint: '選択したテキストやシェイプに厚みを付けて3Dにします。',
  },
}

export default { scene3d }
