const tracking = {
  title: 'Bewegung verfolgen',
  point: 'Einen Punkt …',
  object: 'Ein Objekt …',
  cutOut: 'Das Freigestellte',
  remove: '{{name}} entfernen',
  drawBox: 'Zieh einen Rahmen um das, was verfolgt wird',
  task: '{{name}} wird verfolgt',
  done: '{{name}} ist verfolgt',
  doneHint: 'Im Menü eines Titels oder einer anderen Ebene lässt sich der Bewegungsspur folgen.',
  clipGone: 'Der Clip wurde entfernt oder gesperrt, während er verfolgt wurde.',
  stopFollowing: 'Nicht mehr folgen',
  bakeFollow: 'Folgen in Keyframes umwandeln',
  kinds: {
    point: 'Punkt',
    plane: 'Fläche',
    object: 'Objekt',
    face: 'Gesicht',
    hand: 'Hand',
  },
}

export default { tracking }
