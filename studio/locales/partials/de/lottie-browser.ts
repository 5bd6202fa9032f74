export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Animationen suchen',
  clearSearch: 'Suche leeren',
  categories: { featured: 'Empfohlen', popular: 'Beliebt', recent: 'Neu' },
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
}

export const stockBrowser = {
  search: 'Pexels durchsuchen',
  kind: 'Was gesucht wird',
  videos: 'Videos',
  photos: 'Fotos',
  kinds: {
    video: 'Video',
    image: 'Foto',
  },
  addToTimeline: 'Stock-{{kind}} {{id}} in die Timeline einfügen',
  loading: 'Suche läuft …',
  empty: 'Nichts gefunden',
  error: 'Die Suche hat nicht geklappt',
  more: 'Mehr anzeigen',
  credit: 'Videos und Fotos von Pexels',
  adding: '{{label}} wird in die Timeline eingefügt …',
  added: '{{label}} ist in der Timeline',
}

export default { lottieBrowser, stockBrowser }
