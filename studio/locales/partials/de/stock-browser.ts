/**
 * Holds the German texts for searching Pexels and placing a result in the timeline. The plural
 * videos and photos name what is searched, while kinds has the singular used inside addToTimeline:
 * "Video" and 42 give "Stock-Video 42 in die Timeline einfügen".
 */
export default {
  stockBrowser: {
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
  },
}
