/**
 * Holds the German texts of the motion panel: layer actions, parenting, retiming and axis linking.
 * The three range texts have separate plural pairs because each depends on its own count. A
 * selection of 1 keyframe on 2 layers gives "1 Keyframe" and "auf 2 Ebenen", which is why the
 * layer part starts with a lowercase preposition.
 */
const editor = {
  compose: {
    title: 'Bewegung',
    rename: 'Umbenennen',
    duplicate: 'Duplizieren',
    copy: 'Kopieren',
    paste: 'Einfügen',
    parent: 'Übergeordnet',
    noParent: 'Keine',
    parentWhip: 'Auf die Ebene ziehen, der diese folgen soll',
    unparentHint: 'Strg-Klick löst die Verbindung.',
    retimeStart: 'Zeit vom ersten Keyframe aus ändern',
    retimeEnd: 'Zeit vom letzten Keyframe aus ändern',
    rangeFrames_one: '{{count}} Bild',
    rangeFrames_other: '{{count}} Bilder',
    rangeKeys_one: '{{count}} Keyframe',
    rangeKeys_other: '{{count}} Keyframes',
    rangeLayers_one: 'auf {{count}} Ebene',
    rangeLayers_other: 'auf {{count}} Ebenen',
    showWhole: 'Ganze Timeline zeigen',
    linkAxes: 'Achsen von {{label}} verbinden',
    unlinkAxes: 'Achsen von {{label}} trennen',
    noKeys: 'Noch keine Keyframes.',
  },
}

export default { editor }
