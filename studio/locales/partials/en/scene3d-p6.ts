/**
 * Texts for working in the 3D view: fixed views, the gizmo, camera tools and extruding. The
 * triangle texts pick their form by `count` but print `{{triangles}}`, so a caller passes both: a
 * count of 12000 with "12K" gives "12K triangles". `turnInto` heads the choice between `rotation`
 * and `orientation`, the two values that a turn of the gizmo can change.
 */
export const scene3d = {
  view: { camera: 'Active camera', top: 'Top', front: 'Front', left: 'Left', custom: 'Custom view' },
  toolbar: { label: '3D view', view: 'View', frameSelected: 'Frame the selection' },
  gizmo: {
    move: 'Move',
    rotate: 'Rotate',
    scale: 'Scale',
    options: 'Axes and rotation',
    axes: 'Axes',
    localAxes: 'Local',
    worldAxes: 'World',
    turnInto: 'Turning changes',
    rotation: 'Rotation',
    orientation: 'Orientation',
  },
  tool: {
    orbit: 'Orbit',
    pan: 'Pan',
    dolly: 'Dolly',
    needsCamera: 'Add a camera to move the view',
  },
  library: {
    triangles_one: '{{triangles}} triangle',
    triangles_other: '{{triangles}} triangles',
    trianglesFull_one: '{{triangles}} triangle',
    trianglesFull_other: '{{triangles}} triangles',
  },
  create: {
    extrude: 'Extrude',
    extrudeHint: 'Gives the selected text and shapes depth and makes them 3D.',
  },
}

export default { scene3d }
