/**
 * Turkish texts for the 3D view, its move, rotate and scale handles and the camera tools. The
 * turnInto choice decides whether rotating changes rotation or orientation, so these two words
 * must stay different. In the library group the plural form is picked by count in i18next, while
 * the text prints {{triangles}}; a caller has to pass both.
 */
export const scene3d = {
  view: { camera: 'Etkin kamera', top: 'Üst', front: 'Ön', left: 'Sol', custom: 'Özel görünüm' },
  toolbar: { label: '3B görünüm', view: 'Görünüm', frameSelected: 'Seçimi kadraja al' },
  gizmo: {
    move: 'Taşı',
    rotate: 'Döndür',
    scale: 'Ölçekle',
    options: 'Eksenler ve döndürme',
    axes: 'Eksenler',
    localAxes: 'Yerel',
    worldAxes: 'Dünya',
    turnInto: 'Döndürme neyi değiştirir',
    rotation: 'Döndürme',
    orientation: 'Yönelim',
  },
  tool: {
    orbit: 'Yörünge',
    pan: 'Kaydır',
    dolly: 'Yaklaş/uzaklaş',
    needsCamera: 'Görünümü taşımak için kamera ekleyin',
  },
  library: {
    triangles_one: '{{triangles}} üçgen',
    triangles_other: '{{triangles}} üçgen',
    trianglesFull_one: '{{triangles}} üçgen',
    trianglesFull_other: '{{triangles}} üçgen',
  },
  create: {
    extrude: 'Derinlik ver',
    extrudeHint: 'Seçili metin ve şekillere derinlik verir ve onları 3B yapar.',
  },
}

export default { scene3d }
