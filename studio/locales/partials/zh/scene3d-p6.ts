/**
 * Simplified Chinese text for the 3D view, its gizmo and camera tools. The plural form of
 * triangles follows count, but the number shown comes from the separate triangles value, so a
 * caller has to pass both.
 */
export const scene3d = {
  view: { camera: '活动摄像机', top: '顶部', front: '正面', left: '左侧', custom: '自定义视图' },
  toolbar: { label: '3D 视图', view: '视图', frameSelected: '将所选内容置于画面中' },
  gizmo: {
    move: '移动',
    rotate: '旋转',
    scale: '缩放',
    options: '轴和旋转',
    axes: '轴',
    localAxes: '本地',
    worldAxes: '世界',
    turnInto: '旋转时更改',
    rotation: '旋转',
    orientation: '方向',
  },
  tool: {
    orbit: '环绕',
    pan: '平移',
    dolly: '推拉',
    needsCamera: '添加摄像机后才能移动视图',
  },
  library: {
    triangles_one: '{{triangles}} 个三角面',
    triangles_other: '{{triangles}} 个三角面',
    trianglesFull_one: '{{triangles}} 个三角面',
    trianglesFull_other: '{{triangles}} 个三角面',
  },
  create: {
    extrude: '挤出',
    extrudeHint: '为所选文本和形状赋予厚度，使其成为 3D 对象。',
  },
}

export default { scene3d }
