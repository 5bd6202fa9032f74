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
  clipGone: 'El clip se eliminó o se bloqueó durante el rastreo.',
  stopFollowing: 'Dejar de seguir',
  bakeFollow: 'Convertir el seguimiento en fotogramas clave',
  kinds: {
    point: 'Punto',
    plane: 'Superficie',
    object: 'Objeto',
    face: 'Cara',
    hand: 'Mano',
  },
}

export default { tracking }
