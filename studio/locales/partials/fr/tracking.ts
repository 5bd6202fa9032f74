/**
 * Holds French text for motion tracking, stabilisation and reframing, plus the history entries for
 * the related commands. Both constants are private and leave only through the default export.
 * Several texts take a name, so a clip called "Plage" gives "Stabilisation de Plage". In steady,
 * the solved text warns that layers placed from the clip's camera match the unsteady picture, so
 * stabilising would put them out of line.
 */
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
  clipChanged: 'Entre-temps, le clip a été modifié, supprimé ou verrouillé. Réessayez.',
  stopFollowing: 'Ne plus suivre',
  bakeFollow: 'Convertir le suivi en images clés',
  noScenes: 'Aucun changement de scène trouvé',
  steady: {
    title: 'Stabilisation',
    start: 'Stabiliser',
    measuring: 'Analyse de la caméra…',
    task: 'Stabilisation de {{name}}',
    strength: 'Intensité',
    mode: { title: 'Caméra', smooth: 'Mouvement fluide', locked: 'Aucun mouvement' },
    crop: { title: 'Bords', auto: 'Masqués', none: 'Visibles' },
    remove: 'Supprimer la stabilisation',
    solved: 'Des calques sont placés d’après la caméra de ce clip et correspondent à son image instable.',
  },
  reframe: {
    title: 'Recadrer pour le canevas',
    center: 'Garder le centre',
    faces: 'Garder les visages dans le cadre',
    track: 'Garder {{name}} dans le cadre',
    clicks: 'Zoomer sur les clics',
    task: 'Recadrage de {{name}}',
  },
  kinds: {
    point: 'Point',
    plane: 'Surface',
    object: 'Objet',
    face: 'Visage',
    hand: 'Main',
  },
}

/**
 * Keys here are command names in capitals, unlike the other keys, so they have to match the names
 * used for lookup exactly.
 */
const history = {
  STABILIZE_CLIP: 'Stabiliser le clip',
  REFRAME_CLIP: 'Recadrer le clip',
  ZOOM_ON_CURSOR: 'Zoomer sur le curseur',
}

export default { tracking, history }
