/**
 * Supplies the German texts for the account settings, for signing in to the desktop app through
 * the browser and for reporting a problem. Each group is a plain tree whose nesting becomes a
 * dotted key, such as account.tabs.general. Where an English module lies at the same path, keys,
 * placeholders and tags must agree with it, or the locale tests fail.
 */
const account = {
  label: 'Konto',
  settings: 'Einstellungen',
  tabs: {
    general: 'Allgemein',
    editing: 'Schnitt',
    agents: 'Agenten',
    privacy: 'Datenschutz',
    account: 'Konto',
  },
  autosave: 'Automatisch speichern',
  autosaveDescription: 'Wie oft ein offenes Projekt gespeichert wird, während du arbeitest.',
  autosaveOff: 'Aus',
  autosaveEvery_one: 'Jede Minute',
  autosaveEvery_other: 'Alle {{count}} Minuten',
  showFilmstrips: 'Filmstreifen',
  showFilmstripsDescription: 'Videoclips in der Timeline zeigen ihre Bilder.',
  updates: 'Updates',
  update: {
    check: 'Nach Updates suchen',
    checking: 'Suche läuft',
    downloading: 'Wird geladen',
    installing: 'Speichern und neu starten',
    move: 'In „Programme“ bewegen',
  },
  signOut: 'Abmelden',
}

/**
 * The <b> tags and {{name}} are part of what the tests compare. They may move within a sentence
 * but not be renamed or dropped.
 */
const auth = {
  desktop: {
    title: 'In der Desktop-App anmelden',
    description: 'Dein Browser gibt die Anmeldung an Quobrix Studio auf diesem Computer weiter.',
    continueAs: 'Weiter als {{name}}',
    otherAccount: 'Anderes Konto verwenden',
    opening: 'Anmeldung in der App …',
    doneTitle: 'Du bist angemeldet',
    doneDescription: 'Weiter geht es in der Desktop-App. Diesen Tab kannst du schließen.',
    openTip: 'Hat sich nichts geöffnet? Erlaube deinem Browser, <b>Quobrix Studio</b> zu öffnen.',
    openAgain: 'App öffnen',
    failed: 'Die Anmeldung hat nicht geklappt. Versuch es noch einmal oder beginne neu in der App.',
    invalid: 'Dieser Anmeldelink ist ungültig. Beginne neu in der App.',
  },
}

const privacy = {
  report: {
    title: 'Problem melden',
    description:
      'Der Bericht enthält die Schritte der fehlgeschlagenen Anfrage, ohne Namen von Dateien und Personen.',
    note: 'Was ist schiefgegangen?',
    withMessages: 'Den Wortlaut der Unterhaltung mitsenden',
    sent: 'Danke. Der Bericht ist gesendet.',
    failed: 'Der Bericht konnte nicht gesendet werden',
  },
}

/**
 * The names exported here are the first part of each key: auth.desktop.title, privacy.report.sent.
 */
export default { account, auth, privacy }
