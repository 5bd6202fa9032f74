/**
 * Holds the French wording for timeline markers, their triggers, the related shortcuts and marking
 * from audio analysis. The count picks between the `_one` and `_other` keys: 1 gives "1
 * déclencheur", 4 gives "4 déclencheurs". By French plural rules 0 also takes the singular.
 * `accent` means two things here: under `tier` it is the third level of emphasis, under `kind` it
 * starts a sound.
 */
export const timeline = {
  markers: {
    title: 'Marqueurs',
    add: 'Ajouter un marqueur',
    addOnClip: 'Ajouter un marqueur au clip',
    previous: 'Marqueur précédent',
    next: 'Marqueur suivant',
    edit: 'Modifier le marqueur',
    empty:
      'Aucun marqueur pour le moment. Ajoutez-en un pour noter un instant ou y déclencher quelque chose.',
    onClip: 'Sur un clip',
    noClip: 'Aucun clip ne se trouve sous ce marqueur',
    triggerCount_one: '{{count}} déclencheur',
    triggerCount_other: '{{count}} déclencheurs',
    note: 'Note',
    notePlaceholder: 'Que se passe-t-il ici ?',
    length: 'Durée',
    seconds: 's',
    triggers: 'Déclencheurs',
    noTriggers: 'Rien ne démarre ici pour le moment. Un déclencheur se déplace avec son marqueur.',
    addTrigger: 'Ajouter un déclencheur',
    removeTrigger: 'Supprimer le déclencheur',
    does: 'Action',
    layer: 'Calque',
    noLayers: 'Aucun calque ne s’y prête',
    missingLayer: 'Le calque a été supprimé',
    scale: 'Échelle',
    sceneTime: 'Instant dans la scène',
    beatName: 'Temps',
    beatPlaceholder: 'Un repère de la timeline de la scène, ou un nom quelconque',
    tierLabel: 'Accentuation',
    tier: { primary: 'Principale', secondary: 'Secondaire', accent: 'Tertiaire' },
    kind: {
      beat: 'Lancer un temps de la scène',
      zoom: 'Zoom avant',
      emphasis: 'Accentuer des mots',
      cut: 'Retenir la coupe',
      accent: 'Lancer un son',
    },
  },
}

/**
 * Shortcut names sit under the settings path instead of beside the marker text, because the
 * nesting of this object is the lookup key itself. `projects` is also a top-level key of other
 * locale objects here, with other branches.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: {
        addClipMarker: 'Ajouter un marqueur au clip à la tête de lecture',
        removeMarker: 'Supprimer le marqueur',
      },
    },
  },
}

/**
 * "Temps" means musical beats here, whereas `kind.beat` above uses the same word for a beat of a
 * scene.
 */
export const editor = { audioAnalysis: { markBars: 'Marquer les mesures', markBeats: 'Marquer les temps' } }

export default { timeline, projects, editor }
