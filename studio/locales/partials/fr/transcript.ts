/**
 * Supplies the French text of the subtitle panel, from generating a transcript to searching it and
 * deleting words. The detected range needs a start and an end. The selection count is a plural
 * pair, so 1 reads "1 mot sélectionné" and 4 reads "4 mots sélectionnés", whereas toastRemoved
 * covers both with "clip(s)". The fallback text names two speech models, which stay untranslated
 * and must match the models really tried.
 */
export const transcript = {
  title: 'Sous-titres',
  tabLabel: 'Sous-titres',
  sourceAnalyzed: 'Toute la source a été analysée',
  detectedRange:
    'Voix détectée de {{start}} à {{end}}. Les passages silencieux ou purement musicaux sont ignorés.',
  emptySelection: 'Sélectionnez un clip vidéo ou audio pour modifier ses sous-titres.',
  searchPlaceholder: 'Rechercher dans les sous-titres',
  nextMatch: 'Résultat suivant',
  previousMatch: 'Résultat précédent',
  clearSearch: 'Effacer la recherche',
  noTranscript: 'Ce clip n’a pas encore de sous-titres.',
  transcriptionFailed: 'La génération des sous-titres a échoué.',
  tryAgain: 'Réessayer',
  largeTurboFallback: 'Mémoire insuffisante pour Large Turbo. Nouvel essai avec Whisper Small…',
  generate: 'Générer les sous-titres',
  transcribing: 'Transcription…',
  loading: 'Chargement de la transcription…',
  wordsSelected_one: '{{count}} mot sélectionné',
  wordsSelected_other: '{{count}} mots sélectionnés',
  selectHint: 'Cliquez sur un mot pour y aller ; faites glisser pour sélectionner.',
  deleteSelection: 'Supprimer',
  toastRemoved: '{{count}} clip(s) supprimé(s)',
  toastNothingRemoved: 'Rien n’a été supprimé',
  toastRemoveFailed: 'Impossible de supprimer les mots sélectionnés',
  toastTranscribeFailed: 'La transcription a échoué',
}

export default { transcript }
