/**
 * Spanish wording for motion tracking, stabilizing and reframing a clip, plus names for the
 * matching history steps. Tracking ends with done and doneHint, which sends the user to a layer's
 * menu to make it follow the result. If the clip changed, was deleted or was locked meanwhile,
 * clipChanged asks for a new try instead. The steady and reframe groups each bring their own title
 * and task line.
 */
const tracking = {
  title: 'Rastrear movimiento',
  point: 'Un punto…',
  object: 'Un objeto…',
  cutOut: 'Lo recortado',
  remove: 'Quitar {{name}}',
  drawBox: 'Arrastra un recuadro alrededor de lo que quieres rastrear',
  task: 'Rastreando {{name}}',
  done: '{{name}}: rastreo listo',
  doneHint: 'Abre el menú de un título o de otra capa para que lo siga.',
  clipChanged: 'Mientras tanto, el clip se modificó, se eliminó o se bloqueó. Inténtalo de nuevo.',
  stopFollowing: 'Dejar de seguir',
  bakeFollow: 'Convertir el seguimiento en fotogramas clave',
  noScenes: 'No se encontraron cambios de escena',
  steady: {
    title: 'Estabilización',
    start: 'Estabilizar',
    measuring: 'Midiendo la cámara…',
    task: 'Estabilizando {{name}}',
    strength: 'Intensidad',
    mode: { title: 'Cámara', smooth: 'Movimiento suave', locked: 'Sin movimiento' },
    crop: { title: 'Bordes', auto: 'Ocultos', none: 'Visibles' },
    remove: 'Quitar la estabilización',
    solved: 'Hay capas colocadas según la cámara de este clip, que corresponden a su imagen sin estabilizar.',
  },
  reframe: {
    title: 'Reencuadrar para el lienzo',
    center: 'Mantener el centro',
    faces: 'Mantener las caras a la vista',
    track: 'Mantener {{name}} a la vista',
    clicks: 'Ampliar en los clics',
    task: 'Reencuadrando {{name}}',
  },
  kinds: {
    point: 'Punto',
    plane: 'Superficie',
    object: 'Objeto',
    face: 'Cara',
    hand: 'Mano',
  },
}

/**
 * The uppercase keys are identifiers used for lookup, so just the values on the right are
 * translated.
 */
const history = {
  STABILIZE_CLIP: 'Estabilizar clip',
  REFRAME_CLIP: 'Reencuadrar clip',
  ZOOM_ON_CURSOR: 'Ampliar en el cursor',
}

/**
 * Both objects become top-level keys, tracking and history, side by side.
 */
export default { tracking, history }
