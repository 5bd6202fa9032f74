/**
 * Tells the user in German about new versions and the progress of an update. Use readyVersion when
 * a version number is at hand and ready when there is none, since only the first has a gap for it.
 * The time in upToDate follows "Geprüft:" and has to read well there.
 */
export default {
  appShell: {
    newVersionAvailable: 'Eine neue Version von Quobrix Studio ist da.',
    saveAndReload: 'Speichern und neu laden',
    reloadWithoutSaving: 'Ohne Speichern neu laden',
    update: {
      checking: 'Suche nach Updates …',
      downloading: 'Das Update wird geladen. Du kannst weiterarbeiten.',
      readyVersion: 'Version {{version}} ist geladen. Starte neu, um sie zu installieren.',
      ready: 'Ein Update ist geladen. Starte neu, um es zu installieren.',
      upToDate: 'Aktuell. Geprüft: {{time}}.',
      automatic: 'Nach Updates wird automatisch gesucht.',
      off: 'Automatische Updates sind aus.',
      restart: 'Neu starten und installieren',
    },
  },
}
