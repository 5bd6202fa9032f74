/**
 * Holds the German texts of the animation browser, from search and categories to paging and
 * import. The license tag pair in attributionNote marks the words to be rendered specially, so a
 * new wording has to keep both tags. ofTotal carries no page number itself: with total 12 it is
 * just "von 12".
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Animationen suchen',
    categories: {
      featured: 'Empfohlen',
      popular: 'Beliebt',
      recent: 'Neu',
    },
    addToMedia: 'Zu den Medien hinzufügen',
    added: 'Hinzugefügt',
    importFailed: 'Der Import ist fehlgeschlagen. Klick, um es noch einmal zu versuchen.',
    by: 'von {{author}}',
    empty: 'Keine Animation passt',
    error: 'Die Animationen konnten nicht geladen werden',
    retry: 'Erneut versuchen',
    previous: 'Vorige Seite',
    next: 'Nächste Seite',
    goToPage: 'Seite',
    ofTotal: 'von {{total}}',
    attributionNote:
      'Kostenlose Animationen von LottieFiles unter der <license>Lottie Simple License</license>. Bitte nenn die Urheber, wenn du veröffentlichst.',
  },
}
