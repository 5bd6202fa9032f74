/**
 * Holds German texts for timeline markers and their triggers, with related hotkey and audio
 * analysis labels. triggerCount_one and triggerCount_other read alike because Auslöser has the
 * same singular and plural in German; both keys stay so that either plural form finds a text. With
 * count 1 or 3 the result is "1 Auslöser" or "3 Auslöser".
 */
export const timeline = {
  markers: {
    title: 'Marker',
    add: 'Marker setzen',
    addOnClip: 'Marker auf dem Clip setzen',
    previous: 'Voriger Marker',
    next: 'Nächster Marker',
    edit: 'Marker bearbeiten',
    empty: 'Noch keine Marker. Setz einen, um einen Moment zu notieren oder dort etwas zu starten.',
    onClip: 'Auf einem Clip',
    noClip: 'Unter diesem Marker liegt kein Clip',
    triggerCount_one: '{{count}} Auslöser',
    triggerCount_other: '{{count}} Auslöser',
    note: 'Notiz',
    notePlaceholder: 'Was passiert hier?',
    length: 'Länge',
    seconds: 's',
    triggers: 'Auslöser',
    noTriggers: 'Hier startet noch nichts. Ein Auslöser wandert mit seinem Marker.',
    addTrigger: 'Auslöser hinzufügen',
    removeTrigger: 'Auslöser entfernen',
    does: 'Aktion',
    layer: 'Ebene',
    noLayers: 'Dafür gibt es keine Ebene',
    missingLayer: 'Die Ebene wurde gelöscht',
    scale: 'Skalierung',
    sceneTime: 'Zeit in der Szene',
    beatName: 'Beat',
    beatPlaceholder: 'Eine Marke aus dem Ablauf der Szene oder ein beliebiger Name',
    tierLabel: 'Betonung',
    tier: { primary: 'Erste Stufe', secondary: 'Zweite Stufe', accent: 'Dritte Stufe' },
    kind: {
      beat: 'Einen Beat der Szene starten',
      zoom: 'Heranzoomen',
      emphasis: 'Wörter betonen',
      cut: 'Den Schnitt halten',
      accent: 'Einen Ton starten',
    },
  },
}

/**
 * These two command names sit below projects.settings.hotkeys, next to the dialog texts in
 * editor-shell.ts, and have to be merged into that group rather than replace it.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: { addClipMarker: 'Marker auf dem Clip am Abspielkopf setzen', removeMarker: 'Marker entfernen' },
    },
  },
}

/**
 * Bars and beats are separate commands, hence Takte for the one and Taktschläge for the other.
 */
export const editor = { audioAnalysis: { markBars: 'Takte markieren', markBeats: 'Taktschläge markieren' } }

export default { timeline, projects, editor }
