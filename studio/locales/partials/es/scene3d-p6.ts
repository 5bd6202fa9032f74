/**
 * Words the 3D view controls, the transform gizmo, the camera tools and the extrude command. The
 * triangle texts print `triangles` but their plural form is picked by `count`, so callers need to
 * pass both: count 1200 with triangles "1.200" gives "1.200 triángulos". `turnInto` is an
 * unfinished phrase that "Rotación" or "Orientación" completes.
 */
export const scene3d = {
  view: {
    camera: 'Cámara activa',
    top: 'Superior',
    front: 'Frontal',
    left: 'Izquierda',
    custom: 'Vista personalizada',
  },
  toolbar: { label: 'Vista 3D', view: 'Vista', frameSelected: 'Encuadrar la selección' },
  gizmo: {
    move: 'Mover',
    rotate: 'Rotar',
    scale: 'Escalar',
    options: 'Ejes y rotación',
    axes: 'Ejes',
    localAxes: 'Locales',
    worldAxes: 'Globales',
    turnInto: 'Al girar cambia',
    rotation: 'Rotación',
    orientation: 'Orientación',
  },
  tool: {
    orbit: 'Orbitar',
    pan: 'Panorámica',
    dolly: 'Travelling',
    needsCamera: 'Añade una cámara para mover la vista',
  },
  library: {
    triangles_one: '{{triangles}} triángulo',
    triangles_other: '{{triangles}} triángulos',
    trianglesFull_one: '{{triangles}} triángulo',
    trianglesFull_other: '{{triangles}} triángulos',
  },
  create: {
    extrude: 'Extruir',
    extrudeHint: 'Da profundidad a los textos y formas seleccionados y los convierte en 3D.',
  },
}

export default { scene3d }
