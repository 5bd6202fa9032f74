/**
 * Words the German subtitle panel, from creating a transcript to cutting clips by selected words.
 * wordsSelected needs two forms, "1 Wort" and "4 Wörter", whereas toastRemoved puts the number
 * after a colon and so reads correctly for any count. toastNothingRemoved is a normal outcome and
 * toastRemoveFailed an error; keep them apart. detectedRange expects start and end as finished
 * time texts, since it adds no unit.
 */
export const transcript = {
  title: 'Untertitel',
  tabLabel: 'Untertitel',
  sourceAnalyzed: 'Die ganze Quelle wurde ausgewertet',
  detectedRange:
    'Gesprochen wird von {{start}} bis {{end}}. Stille und Abschnitte nur mit Musik sind ausgelassen.',
  emptySelection: 'Wähl einen Video- oder Audioclip aus, um seine Untertitel zu bearbeiten.',
  searchPlaceholder: 'Untertitel suchen',
  nextMatch: 'Nächster Treffer',
  previousMatch: 'Voriger Treffer',
  clearSearch: 'Suche leeren',
  noTranscript: 'Dieser Clip hat noch keine Untertitel.',
  transcriptionFailed: 'Die Untertitel konnten nicht erzeugt werden.',
  tryAgain: 'Erneut versuchen',
  largeTurboFallback: 'Für Large Turbo reicht der Speicher nicht. Neuer Versuch mit Whisper Small …',
  generate: 'Untertitel erzeugen',
  transcribing: 'Wird transkribiert …',
  loading: 'Das Transkript wird geladen …',
  wordsSelected_one: '{{count}} Wort ausgewählt',
  wordsSelected_other: '{{count}} Wörter ausgewählt',
  selectHint: 'Klick ein Wort an, um dorthin zu springen; zieh, um auszuwählen.',
  deleteSelection: 'Löschen',
  toastRemoved: 'Entfernte Clips: {{count}}',
  toastNothingRemoved: 'Nichts wurde entfernt',
  toastRemoveFailed: 'Die ausgewählten Wörter konnten nicht entfernt werden',
  toastTranscribeFailed: 'Das Transkribieren ist fehlgeschlagen',
}

export default { transcript }
