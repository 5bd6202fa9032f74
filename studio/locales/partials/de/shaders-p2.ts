/**
 * Gives the German wording for editing a shader and for undo steps that touch more than one
 * timeline. The status texts carry numbers: ms = 40 in tooSlow gives "Zu langsam: etwa 40 ms je
 * Bild". "Fehler" is the same word in singular and plural, yet both the _one and _other keys are
 * needed, because the lookup picks a suffix by count.
 */
export const shaderEditor = {
  newShader: 'Neuer Shader',
  editShader: 'Shader bearbeiten',
  library: { duplicate: 'In dieses Projekt kopieren' },
  field: {
    name: 'Name im Code',
    label: 'Beschriftung',
    labelPlaceholder: 'Wie im Code',
    description: 'Beschreibung',
    options: 'Optionen',
  },
  issues: 'Probleme',
  status: {
    compiling: 'Wird übersetzt …',
    errors_one: '{{count}} Fehler',
    errors_other: '{{count}} Fehler',
    quarantined: 'Angehalten: Er hat die Grafikkarte blockiert',
    off: 'Ausgeschaltet',
    tooSlow: 'Zu langsam: etwa {{ms}} ms je Bild',
    heavy: 'Aufwendig: etwa {{ms}} ms je Bild',
    ready: 'Bereit',
  },
  uses: { inComposition: 'In einer anderen Timeline' },
}

/**
 * The same texts stand under the same key in timeline-history.ts, so change both together. The
 * Refused pair explains a step that did not happen, the Over pair one that did.
 */
export const timelineHistory = {
  undoRefused:
    'Weiter zurück geht es hier nicht. Nach diesem Schritt hat eine Änderung aus „{{timeline}}“ diese Timeline erreicht. Mach sie erst dort rückgängig.',
  redoRefused:
    'Weiter vor geht es hier nicht. Seit dieser Schritt rückgängig gemacht wurde, hat eine Änderung aus „{{timeline}}“ diese Timeline erreicht. Mach sie erst dort rückgängig.',
  undoOver:
    'Rückgängig gemacht. Eine spätere Änderung aus „{{timeline}}“ lässt sich dort nicht mehr rückgängig machen und wurde darum auch hier zurückgenommen.',
  redoOver:
    'Wiederholt. Eine Änderung aus „{{timeline}}“, die seither gemacht wurde, lässt sich dort nicht mehr rückgängig machen; dieser Schritt ersetzt sie.',
  mainTimeline: 'Haupt-Timeline',
  anotherTimeline: 'Gelöschte Timeline',
}

export default { shaderEditor, timelineHistory }
