const tracking = {
  title: 'Rastrear movimento',
  point: 'Um ponto…',
  object: 'Um objeto…',
  cutOut: 'O que foi recortado',
  remove: 'Remover {{name}}',
  drawBox: 'Arraste uma caixa ao redor do que rastrear',
  task: 'Rastreando {{name}}',
  done: '{{name}}: rastreamento pronto',
  doneHint: 'Abra o menu de um título ou de outra camada para que ela siga o rastreamento.',
  clipGone: 'O clipe foi removido ou bloqueado durante o rastreamento.',
  stopFollowing: 'Parar de seguir',
  bakeFollow: 'Converter em quadros-chave',
  kinds: {
    point: 'Ponto',
    plane: 'Superfície',
    object: 'Objeto',
    face: 'Rosto',
    hand: 'Mão',
  },
}

export default { tracking }
