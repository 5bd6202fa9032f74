/**
 * Shares short German labels; retry is a button label, tryAgain a full sentence.
 */
export default {
  common: {
    cancel: 'Abbrechen',
    close: 'Schließen',
    color: 'Farbe',
    delete: 'Löschen',
    mixed: 'Gemischt',
    more: 'Mehr',
    retry: 'Erneut versuchen',
    tryAgain: 'Bitte versuch es noch einmal.',
    apply: 'Anwenden',
  },
}
