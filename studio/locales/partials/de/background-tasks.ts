/**
 * Supplies the German texts for work that goes on in the background: its states, its actions and
 * where a result appears. The {{label}} in landsHere begins the sentence, so it should read well
 * there.
 */
export const backgroundTasks = {
  title: 'Im Hintergrund',
  running: 'Läuft',
  ready: 'Fertig',
  elsewhere: 'In einem anderen Projekt fertig',
  failed: 'Fehlgeschlagen',
  cancelled: 'Abgebrochen',
  show: 'Zeigen',
  retry: 'Erneut versuchen',
  cancel: 'Abbrechen',
  dismiss: 'Ausblenden',
  note: 'Alles läuft weiter, wenn du den Editor schließt. Die Ergebnisse liegen bei den Medien, wenn du zurückkommst.',
  landsHere: '{{label}} erscheint hier, sobald es fertig ist',
  timelineClosed: 'Öffne die zugehörige Timeline, um es einzufügen.',
}

export default { backgroundTasks }
