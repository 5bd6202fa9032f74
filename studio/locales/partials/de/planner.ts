/**
 * Holds the German texts of the planner, from the empty state and the brief through script,
 * outlines and comments to approval and building. card.changeDraft ends in a space, so that text
 * added after it is set off from the colon; trimming it would join the two. With count 12 and
 * balance 50, card.totalOf reads "Insgesamt etwa 12 von 50 Credits". script.description picks
 * singular or plural by the number of scenes, while length has to bring its own unit: count 1 and
 * length 8 s give "1 Szene, 8 s". script.target, in contrast, adds the s itself.
 */
export default {
  planner: {
    planViewLabel: 'Plan',
    back: 'Zurück zum Plan',
    unpriced: '{{count}} noch ohne Preis',
    approving: 'Zustimmung wird gesendet …',
    card: {
      total: 'Insgesamt etwa {{count}} Credits',
      totalOf: 'Insgesamt etwa {{count}} von {{balance}} Credits',
      building: 'Wird erstellt · {{ready}} von {{total}} fertig',
      change: 'Im Chat ändern',
      changeDraft: 'Ändere den Plan: ',
      run: 'Plan ausführen',
    },
    tabsLabel: 'Plan und Schnitt',
    tabs: {
      plan: 'Plan',
      editor: 'Editor',
    },
    editor: {
      loading: 'Der Editor wird noch geladen',
    },
    phase: {
      planning: 'In Planung',
      building: 'Wird erstellt',
      built: 'Fertig',
    },
    brief: {
      goal: 'Ziel',
      audience: 'Publikum',
      look: 'Look',
      voice: 'Stimme',
      music: 'Musik',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: 'Deine eigene Stimme',
      none: 'Keine Stimme',
    },
    voice: {
      play: 'Hörprobe von {{name}} abspielen',
      stop: 'Hörprobe von {{name}} anhalten',
      failed: 'Die Hörprobe konnte nicht abgespielt werden',
    },
    music: {
      'built-in': 'Mitgelieferte Musik',
      generated: 'Erzeugte Musik',
      library: 'Aus deinen Medien',
      none: 'Keine Musik',
    },
    pacing: {
      calm: 'Ruhig',
      steady: 'Gleichmäßig',
      brisk: 'Zügig',
    },
    script: {
      description_one: '{{count}} Szene, {{length}}',
      description_other: '{{count}} Szenen, {{length}}',
      target: 'von {{count}} s',
      voice: 'Stimme',
      narration: 'Sprechertext von Szene {{number}}',
      noNarration: 'Kein Sprechertext',
      onScreen: 'Im Bild',
      speed: '{{number}} Wörter/s',
    },
    direction: {
      planVoice: 'Wie im Plan: {{name}}',
      pace: 'Tempo',
      paceOf: 'Tempo von Szene {{number}}',
      planPace: 'Wie im Plan: {{pace}}',
    },
    none: {
      title: 'Noch kein Plan',
      text: 'Bitte den Assistenten um ein Video: Dann erscheint der Plan hier Szene für Szene, zum Ändern und Freigeben.',
    },
    visual: {
      footage: 'Aufnahmen',
      stock: 'Stockmaterial',
      generated: 'Generiert',
      avatar: 'Moderation',
      'code-layer': 'Grafik',
    },
    comment: {
      add: 'Kommentieren',
      label: 'Kommentar zu den markierten Wörtern',
      placeholder: 'Was soll sich ändern?',
      refused:
        'Dieser Plan hat schon {{count}} offene Kommentare. Lass den Assistenten erst einige davon erledigen.',
    },
    sources: {
      label: 'Quellen',
    },
    wordings: {
      narration: 'Andere Worte zum Sprechen',
      onScreenText: 'Andere Worte im Bild',
      beat: 'Andere Namen für die Szene',
    },
    outlines: {
      title: 'Entwürfe zur Auswahl',
      take: '„{{title}}“ nehmen',
      use: 'Diesen Entwurf nehmen',
    },
    state: {
      making: 'Entsteht',
      queued: 'Wartet',
      ready: 'Fertig',
      failed: 'Fehlgeschlagen',
    },
    summary: {
      approve: 'Zustimmen und erstellen',
      approveHint: 'Der Agent erstellt das Video Szene für Szene. Du kannst weiterhin alles ändern.',
      connecting: 'Verbindung zum Agenten …',
      material: 'Material',
      versions: 'Versionen',
      restore: 'Zurück zu Version {{version}}',
      current: 'Aktuell',
    },
    dock: {
      label: 'Vorschläge',
      suggestions: {
        shorter: 'Mach es kürzer',
        hook: 'Gib ihm einen stärkeren Einstieg',
        simpler: 'Nimm einfachere Wörter',
        faster: 'Mach es schneller',
      },
    },
  },
}
