/**
 * Provides German texts for following something in a clip, steadying its picture and reframing it,
 * plus names for the matching edits. The task texts describe work in progress and done its end.
 * Under steady, mode and crop keep their heading in title beside the option labels, so code that
 * lists the options has to skip that key. For crop, auto means the edges are hidden and none that
 * they show.
 */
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
  clipChanged: 'Der Clip wurde inzwischen geändert, entfernt oder gesperrt. Versuch es noch einmal.',
  stopFollowing: 'Nicht mehr folgen',
  bakeFollow: 'Folgen in Keyframes umwandeln',
  noScenes: 'Es wurden keine Szenenwechsel gefunden',
  steady: {
    title: 'Stabilisierung',
    start: 'Stabilisieren',
    measuring: 'Kamera wird vermessen …',
    task: '{{name}} wird stabilisiert',
    strength: 'Stärke',
    mode: { title: 'Kamera', smooth: 'Ruhige Bewegung', locked: 'Keine Bewegung' },
    crop: { title: 'Ränder', auto: 'Verborgen', none: 'Sichtbar' },
    remove: 'Stabilisierung entfernen',
    solved: 'Ebenen stehen nach der Kamera dieses Clips und passen zu seinem unruhigen Bild.',
  },
  reframe: {
    title: 'Für die Leinwand neu kadrieren',
    center: 'Die Mitte zeigen',
    faces: 'Gesichter im Bild halten',
    track: '{{name}} im Bild halten',
    clicks: 'Bei Klicks heranzoomen',
    task: '{{name}} wird neu kadriert',
  },
  kinds: {
    point: 'Punkt',
    plane: 'Fläche',
    object: 'Objekt',
    face: 'Gesicht',
    hand: 'Hand',
  },
}

/**
 * These keys are upper case with underscores, so a lookup has to use exactly that spelling.
 */
const history = {
  STABILIZE_CLIP: 'Clip stabilisieren',
  REFRAME_CLIP: 'Clip neu kadrieren',
  ZOOM_ON_CURSOR: 'Auf den Mauszeiger zoomen',
}

export default { tracking, history }
