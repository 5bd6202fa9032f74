/**
 * Texts for working in the 3D view: choosing a viewpoint, moving objects with the gizmo and
 * steering the camera. In the triangle texts, i18next picks the form from count while the visible
 * number comes from {{triangles}}, so a caller passes both and may format the latter. Rotation and
 * orientation are two separate values that a turn can change, hence two distinct words.
 */
export const scene3d = {
  view: {
    camera: 'Câmera ativa',
    top: 'Superior',
    front: 'Frontal',
    left: 'Esquerda',
    custom: 'Vista personalizada',
  },
  toolbar: { label: 'Vista 3D', view: 'Vista', frameSelected: 'Enquadrar a seleção' },
  gizmo: {
    move: 'Mover',
    rotate: 'Girar',
    scale: 'Escalar',
    options: 'Eixos e rotação',
    axes: 'Eixos',
    localAxes: 'Locais',
    worldAxes: 'Globais',
    turnInto: 'Girar altera',
    rotation: 'Rotação',
    orientation: 'Orientação',
  },
  tool: {
    orbit: 'Orbitar',
    pan: 'Panorâmica',
    dolly: 'Dolly',
    needsCamera: 'Adicione uma câmera para mover a vista',
  },
  library: {
    triangles_one: '{{triangles}} triângulo',
    triangles_other: '{{triangles}} triângulos',
    trianglesFull_one: '{{triangles}} triângulo',
    trianglesFull_other: '{{triangles}} triângulos',
  },
  create: {
    extrude: 'Extrudar',
    extrudeHint: 'Dá profundidade aos textos e formas selecionados e os torna 3D.',
  },
}

export default { scene3d }
