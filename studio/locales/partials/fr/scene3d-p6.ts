/**
 * Holds the French wording for the 3D view: viewpoints, the transform gizmo, camera tools,
 * triangle counts and extrusion. The triangle texts print `triangles` but choose their plural by
 * `count`, so a caller passes both: a count of 12000 with "12 k" gives "12 k triangles".
 * `turnInto` is the beginning of a choice that `rotation` or `orientation` completes.
 */
export const scene3d = {
  view: {
    camera: 'Caméra active',
    top: 'Dessus',
    front: 'Face',
    left: 'Gauche',
    custom: 'Vue personnalisée',
  },
  toolbar: { label: 'Vue 3D', view: 'Vue', frameSelected: 'Cadrer la sélection' },
  gizmo: {
    move: 'Déplacer',
    rotate: 'Faire pivoter',
    scale: 'Mettre à l’échelle',
    options: 'Axes et rotation',
    axes: 'Axes',
    localAxes: 'Locaux',
    worldAxes: 'Monde',
    turnInto: 'Le pivotement modifie',
    rotation: 'Rotation',
    orientation: 'Orientation',
  },
  tool: {
    orbit: 'Orbite',
    pan: 'Panoramique',
    dolly: 'Travelling',
    needsCamera: 'Ajoutez une caméra pour déplacer la vue',
  },
  library: {
    triangles_one: '{{triangles}} triangle',
    triangles_other: '{{triangles}} triangles',
    trianglesFull_one: '{{triangles}} triangle',
    trianglesFull_other: '{{triangles}} triangles',
  },
  create: {
    extrude: 'Extruder',
    extrudeHint: 'Donne de la profondeur aux textes et aux formes sélectionnés et les passe en 3D.',
  },
}

/**
 * Short and full triangle texts are identical in French, yet both key pairs are needed for lookups
 * to succeed.
 */
export default { scene3d }
