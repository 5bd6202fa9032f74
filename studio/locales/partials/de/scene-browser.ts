/**
 * Holds the German texts for searching scenes by words or by meaning. signals and hints use the
 * same five keys, so a short label and its explanation can be looked up with one key: visual gives
 * "Bild" and "Das Bild sieht danach aus". noCaptionsPrefix and noCaptionsSuffix are two halves of
 * one sentence around an inserted element, so they have to be reworded together. The strong tags
 * in banners.reanalyzing enclose the label and have to stay paired.
 */
export default {
  sceneBrowser: {
    open: 'Szenen suchen',
    close: 'Zurück zu den Assets',
    results: 'Szenen',
    swatch: 'Szenen in dieser Farbe',
    mode: {
      label: 'Suchen nach',
      keyword: 'Wörtern',
      semantic: 'Bedeutung',
    },
    signals: {
      keyword: 'Wörter',
      text: 'Bedeutung',
      visual: 'Bild',
      palette: 'Farbe',
      top: 'Beste',
    },
    hints: {
      keyword: 'Die Beschreibung enthält diese Wörter',
      text: 'Die Beschreibung bedeutet Ähnliches',
      visual: 'Das Bild sieht danach aus',
      palette: 'Das Bild hat diese Farbe',
      top: 'Der beste Treffer',
    },
    banners: {
      downloadingSemanticModel: 'Das Suchmodell wird geladen …',
      indexingCaptions: 'Beschreibungen werden indiziert · {{current}} von {{total}}',
      reanalyzing: '<strong>{{label}}</strong> wird neu analysiert …',
    },
    counts: {
      clip_one: '{{count}} Clip',
      clip_other: '{{count}} Clips',
    },
    scope: {
      scopedTo: 'Gesucht wird in {{name}}',
      scopedToAll: 'Gesucht wird in allen Medien',
      allMedia: 'Alle Medien',
    },
    view: {
      list: 'Liste',
      grid: 'Kacheln',
    },
    empty: {
      noMatchesTitle: 'Keine Szene passt',
      noMatchesPrefix: 'Versuch andere Wörter, oder such hier:',
      noCaptionsTitle: 'Noch keine Szenen zum Durchsuchen',
      noCaptionsPrefix: 'Wähl',
      noCaptionsSuffix: 'an einem Clip, um zu beschreiben, was er zeigt.',
    },
    analyze: {
      title: 'Mit KI beschreiben',
    },
  },
}
