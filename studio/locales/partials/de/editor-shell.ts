/**
 * Supplies German interface texts for the account tabs, hotkey settings, background jobs, the
 * editor, media maintenance, the player and the timeline. Seven local constants become the
 * top-level keys of the default export, so a text is reached by its path, such as
 * projects.settings.hotkeys.reset. There is no logic or state here. Markers such as {{name}} stay
 * in the strings and must keep their spelling, because the value is matched to them by name.
 */
const account = { tabs: { keyboard: 'Tastatur' } }

/**
 * With keys Strg+K and name Kopieren, taken reads: Strg+K gehört schon zu „Kopieren“. The quotes
 * belong to the text, so the name is passed without any. markers.ts adds an items group under the
 * same settings.hotkeys path, so combining the two needs a deep merge; a shallow one would drop
 * one side.
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'Befehle und Tasten suchen',
      import: 'Voreinstellung importieren …',
      importFailed: '„{{name}}“ konnte nicht importiert werden',
      importFailedHint: 'Wähle eine Datei mit Tastenkürzeln im JSON-Format.',
      resetAll: 'Alle zurücksetzen',
      groups: 'Gruppen',
      all: 'Alle Befehle',
      noMatches: 'Kein Befehl passt dazu.',
      pressKey: 'Neue Tasten drücken …',
      reset: '{{name}} zurücksetzen',
      clear: 'Tasten von „{{name}}“ entfernen',
      taken: '{{keys}} gehört schon zu „{{name}}“.',
      replace: 'Ersetzen',
      keyboardHint:
        'Drücke eine Taste, um ihren Befehl zu finden, oder eine Zusatztaste, um zu sehen, was die Tasten mit ihr tun.',
      sections: {
        project: 'Projekt',
        view: 'Ansicht',
        playback: 'Wiedergabe',
        tools: 'Werkzeuge und Timeline',
        editing: 'Schnitt',
        markers: 'Marker und Bereich',
        keyframes: 'Keyframes',
      },
    },
  },
}

/**
 * readyTitle and readyNotAdded are both whole sentences about the same {{title}}, so a caller
 * picks one of them and does not join them.
 */
const backgroundTasks = {
  neverReached: 'Dieser Auftrag hat Quobrix nie erreicht, es wurde also nichts berechnet.',
  readyTitle: '{{title}} ist fertig',
  readyNotAdded: '{{title}} ist fertig, konnte aber nicht hinzugefügt werden',
  keepsTrying: 'Quobrix versucht es weiter, solange dieses Projekt offen ist.',
  openProject: 'Öffne das Projekt, um es hinzuzufügen.',
  savedToAssets: 'In den Medien dieses Projekts gespeichert.',
}

/**
 * canvasPanel also gets addControl and controlsHint from layer-tools.ts. The keys do not overlap,
 * so a deep merge keeps both sets.
 */
const editor = {
  emptyProject: { title: 'Leg los', addMedia: 'Medien hinzufügen', addText: 'Text hinzufügen' },
  panels: { layers: 'Ebenen' },
  layerTree: { empty: 'Noch keine Ebenen.' },
  canvasPanel: {
    controls: 'Regler',
    renameControl: '{{name}} umbenennen',
    scene3d: {
      title: '3D-Szene',
      exposure: 'Belichtung',
      toneMapping: { title: 'Tonemapping', none: 'Keines', aces: 'ACES', agx: 'AgX', neutral: 'Neutral' },
      defaultLighting: { title: 'Licht', studio: 'Studio', none: 'Keines' },
      shadowQuality: { title: 'Schatten', low: 'Niedrig', medium: 'Mittel', high: 'Hoch' },
      bloom: {
        title: 'Bloom',
        hint: 'Helle Stellen der Szene leuchten.',
        intensity: 'Stärke',
        threshold: 'Schwelle',
        radius: 'Radius',
      },
      ambientOcclusion: {
        title: 'Verdeckung',
        hint: 'Ecken und Stellen, an denen sich Dinge berühren, sind dunkler.',
        intensity: 'Stärke',
        radius: 'Radius',
      },
    },
  },
}

/**
 * The three results put the action first: with action Caches leeren, success reads "Caches leeren:
 * erledigt". The same seven texts stand under the same path in settings.ts, so a new wording has
 * to go into both.
 */
const settings = {
  maintenance: {
    title: 'Medienpflege',
    clearCaches: 'Caches leeren',
    clearProxies: 'Proxys löschen',
    regenerateThumbnails: 'Vorschaubilder neu erstellen',
    success: '{{action}}: erledigt',
    partial: '{{action}}: teilweise erledigt',
    failure: '{{action}}: fehlgeschlagen',
  },
}

/**
 * player.ts carries the same key with the same text; change them together.
 */
const player = { outputLevel: 'Ausgangspegel' }

const timeline = { trackHeader: { level: 'Pegel', resetWidth: 'Breite zurücksetzen' } }

export default { account, projects, backgroundTasks, editor, settings, player, timeline }
