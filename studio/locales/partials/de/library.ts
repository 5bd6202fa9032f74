/**
 * Holds the German texts of the library: search, saved items, style groups, backgrounds and
 * transition directions. Verlauf appears twice with different meanings, as a colour gradient in
 * fills.gradient and as the course of a movement in pace, so the two cannot be reworded as one.
 * noCut explains that a transition needs two clips that touch.
 */
export default {
  library: {
    search: 'Bibliothek durchsuchen',
    none: 'Nichts gefunden zu „{{query}}“.',
    sampleText: 'Dein Titel',
    newText: 'Dein Text',
    noCut: 'Ein Übergang braucht zwei Clips, die aneinanderstoßen.',
    looks: 'Looks',
    saved: 'Gespeichert',
    save: 'Speichern',
    rename: 'Umbenennen',
    savedFor: 'Gespeichert wird',
    design: 'Design',
    textStyles: {
      essential: 'Grundlagen',
      broadcast: 'Sendung',
      editorial: 'Redaktion',
      launch: 'Launch',
      social: 'Social Media',
    },
    fills: {
      title: 'Hintergründe',
      solid: 'Farbfläche',
      gradient: 'Verlauf',
    },
    animated: {
      text: 'Text',
      motion: 'Clips',
    },
    parts: {
      carried: 'Kommt in die Vorgabe',
      left: 'Bleibt beim Clip',
    },
    direction: 'Richtung',
    directions: {
      'from-left': 'Von links',
      'from-right': 'Von rechts',
      'from-top': 'Von oben',
      'from-bottom': 'Von unten',
    },
    pace: 'Verlauf',
    linear: 'Gleichmäßig',
  },
}
