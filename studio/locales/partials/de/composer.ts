/**
 * Supplies the German texts for writing a request, for the quick tools that need no request and
 * for how freely the agent may act. The three groups refer to each other and to other modules by
 * visible names, so a renamed label has to be changed wherever a sentence quotes it: quickHint and
 * useQuick under noAgent repeat the heading of the quick tools. Placeholders are filled when a
 * text is asked for; composer.chips.change with "Länge" and "30 s" reads "Länge: 30 s. Ändern".
 */
export const composer = {
  add: 'Einstellung hinzufügen',
  settings: 'Einstellungen',
  chips: {
    label: 'Einstellungen dieser Anfrage',
    change: '{{label}}: {{value}}. Ändern',
    remove: '{{label}} entfernen',
    choose: {
      length: 'Länge wählen',
      frame: 'Bildformat wählen',
      language: 'Sprache wählen',
      avatar: 'Avatar wählen',
      voice: 'Stimme wählen',
      look: 'Stil der Untertitel wählen',
      blueprint: 'Vorlage wählen',
      workflow: 'Workflow wählen',
      series: 'Serie wählen',
    },
    about: 'Etwa {{length}}',
    original: 'Original',
    originalHint: 'Behält das Bildformat deines Materials',
    series: 'Mit einer Serie beginnen',
    script: {
      label: 'Skript',
      agent: 'Der Agent schreibt es',
      agentHint: 'Nach dem, was du dir wünschst',
      mine: 'Ich schreibe es',
      mineHint: 'Der Avatar spricht genau deine Worte',
      change: 'Skript: {{value}}. Ändern',
    },
  },
  sends: 'Das wird gesendet',
  sendsTo: 'Das geht an {{agent}} im Modus „{{mode}}“',
  blueprintsLabel: 'Vorlagen für den Anfang',
  workflows: 'Workflows',
  allWorkflows: 'Alle Workflows',
  noAgent: {
    desktop: 'Auf diesem Computer ist noch kein Agent eingerichtet.',
    web: 'Agenten arbeiten in der Desktop-App.',
    guide: 'Agenten einrichten',
    check: 'Erneut prüfen',
    checking: 'Wird geprüft …',
    quickHint: 'Die Schnellwerkzeuge brauchen keinen.',
    useQuick: 'Schnellwerkzeuge benutzen',
  },
}

/**
 * The ids under tools come back under running and done, so a new tool needs its texts in all three
 * places. Other parts are not filled for each tool: blank has no run label, and notes holds only
 * captions, transcribe and voiceover. In priced the label comes before the price, as in "Musik
 * erstellen · 5 Credits". The reason in stopped follows a colon and has to make sense as a phrase
 * of its own.
 */
export const quickTools = {
  heading: 'Schnellwerkzeuge',
  intro: 'Eine Aufgabe, sofort erledigt. Ganz ohne Anfrage.',
  introNoAgent: 'Eine Aufgabe, sofort erledigt. Auch ohne Agenten.',
  label: 'Schnellwerkzeuge',
  tools: {
    blank: { title: 'Leeres Projekt', description: 'Eine leere Timeline im Bildformat deiner Wahl.' },
    captions: {
      title: 'Untertitel',
      description: 'Blendet die gesprochenen Worte im Video ein.',
      run: 'Untertitel hinzufügen',
    },
    transcribe: {
      title: 'Transkript',
      description: 'Macht aus Sprache Text, mit dem du schneiden kannst.',
      run: 'Transkribieren',
    },
    avatar: {
      title: 'Avatar',
      description: 'Eine Person im Bild spricht dein Skript.',
      run: 'Video erstellen',
    },
    voiceover: {
      title: 'Voiceover',
      description: 'Dein Skript, vorgelesen.',
      run: 'Voiceover erstellen',
    },
    music: {
      title: 'Musik',
      description: 'Ein Stück in Stil und Länge, wie du es brauchst.',
      run: 'Musik erstellen',
    },
  },
  priced: '{{label}} · {{price}}',
  fields: {
    settings: 'Einstellungen',
    runHint: 'Öffnet den Editor und beginnt sofort',
    dropUnsupported: 'Das lässt sich hier nicht ablegen. Wähl stattdessen eine Video- oder Audiodatei.',
    needsSpeech: 'Diese Datei passt nicht. Wähl eine Video- oder Audiodatei, in der gesprochen wird.',
    chooseClip: 'Datei wählen',
    replaceClip: 'Andere wählen',
    presenter: 'Avatar',
    voice: 'Stimme',
    chooseVoice: 'Stimme wählen',
    script: 'Skript',
    voiceoverPlaceholder: 'Schreib, was die Stimme sagt …',
  },
  notes: {
    captions: 'Jedes Wort und den Stil kannst du danach noch ändern.',
    transcribe: 'Lösch Wörter im Transkript, um das Video zu schneiden.',
    voiceover: 'Das Voiceover bekommt eine eigene Spur.',
  },
  running: {
    blank: 'Das Projekt wird vorbereitet …',
    captions: 'Untertitel werden hinzugefügt …',
    transcribe: 'Wird transkribiert …',
    avatar: 'Das Avatar-Video wird erstellt …',
    voiceover: 'Das Voiceover wird erstellt …',
    music: 'Die Musik wird erstellt …',
  },
  done: {
    blank: 'Das Projekt ist bereit.',
    captions: 'Die Untertitel sind da.',
    transcribe: 'Das Transkript ist fertig.',
    avatar: 'Das Avatar-Video liegt auf der Timeline.',
    voiceover: 'Das Voiceover liegt auf der Timeline.',
    music: 'Die Musik liegt auf der Timeline.',
  },
  stopped: 'Das wurde vorzeitig beendet: {{reason}}',
}

/**
 * These sentences tell people what the agent does without asking, so they have to change along
 * with that behaviour. autoDescription promises a question before files are deleted or
 * overwritten, while autoFullAccessDescription says that the agent's own tools don't ask even
 * then. Paid steps are said to ask in either case. The footer points to "Einstellungen › Agenten",
 * which are account.settings and account.tabs.agents in account.ts, and the setting's description
 * quotes the mode by the name under auto; a new name in one place leaves the other pointing
 * nowhere.
 */
export const runMode = {
  label: 'Ablauf: {{mode}}',
  heading: 'So läuft es ab',
  ask: 'Fragen',
  askDescription: 'Fragt vor jeder Änderung, jedem Import und jeder Ausgabe.',
  plan: 'Planen',
  planDescription: 'Zeigt den Plan und die nötigen Credits. Beginnt, wenn du zustimmst.',
  auto: 'Auto',
  autoDescription:
    'Läuft von Anfang bis Ende. Änderungen lassen sich rückgängig machen; bevor deine Dateien gelöscht oder überschrieben werden, wird weiterhin gefragt.',
  autoFullAccessDescription:
    'Läuft mit Vollzugriff von Anfang bis Ende: Die eigenen Werkzeuge des Agenten laufen ohne Nachfrage, auch beim Löschen.',
  footer: 'Bezahlte Schritte fragen immer. Den Vollzugriff findest du unter Einstellungen › Agenten.',
  fullAccess: 'Vollzugriff',
  fullAccessSettingDescription:
    'Im Modus „Auto“ laufen die eigenen Werkzeuge des Agenten ohne Nachfrage, auch beim Löschen. Was er direkt an Dateien ändert, lässt sich nicht rückgängig machen. Bezahlte Schritte fragen weiterhin.',
  fullAccessConfirmTitle: 'Vollzugriff einschalten?',
  fullAccessConfirmDescription:
    'Der Agent kann ohne Nachfrage Befehle ausführen, Dateien ändern oder löschen und das Netzwerk oder verbundene Dienste mit deinem Konto benutzen. Was er direkt an Dateien ändert, macht „Rückgängig“ in der Timeline nicht ungeschehen. Bezahlte Schritte fragen weiterhin.',
  keepFullAccess: 'Auch für neue Chats',
  fullAccessConfirm: 'Vollzugriff einschalten',
  cancel: 'Abbrechen',
  approveAndBuild: 'Zustimmen und erstellen',
}

/**
 * The locale tests read the default export. A group that is exported above but not listed here
 * would count there as missing.
 */
export default { composer, quickTools, runMode }
