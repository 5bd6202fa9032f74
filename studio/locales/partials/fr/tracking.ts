const tracking = {
  title: 'Suivre un mouvement',
  point: 'Un point…',
  object: 'Un objet…',
  cutOut: 'L’élément détouré',
  remove: 'Supprimer {{name}}',
  drawBox: 'Tracez un cadre autour de l’élément à suivre',
  task: 'Tracking : {{name}}',
  done: '{{name}} : tracking terminé',
  doneHint: 'Ouvrez le menu d’un titre ou d’un autre calque pour qu’il suive ce tracking.',
  clipGone: 'Le clip a été supprimé ou verrouillé pendant le tracking.',
  stopFollowing: 'Ne plus suivre',
  bakeFollow: 'Convertir le suivi en images clés',
  kinds: {
    point: 'Point',
    plane: 'Surface',
    object: 'Objet',
    face: 'Visage',
    hand: 'Main',
  },
}

export default { tracking }
