/**
 * Words the scene search, covering its modes, match reasons, progress banners and empty results.
 * `signals` and `hints` share the same five keys, a short label and its explanation, so a new
 * match reason needs both. The `Prefix` and `Suffix` texts under `empty` are pieces of a sentence
 * with something placed beside or between them, so each must still read well when joined: "Elige",
 * then an item, then "en un clip para…". The `strong` tags in `reanalyzing` must stay paired
 * around the label.
 */
export default {
  sceneBrowser: {
    open: 'Buscar escenas',
    close: 'Volver a los recursos',
    results: 'Escenas',
    swatch: 'Escenas de este color',
    mode: {
      label: 'Buscar por',
      keyword: 'Palabras',
      semantic: 'Significado',
    },
    signals: {
      keyword: 'Palabras',
      text: 'Significado',
      visual: 'Imagen',
      palette: 'Color',
      top: 'Mejor',
    },
    hints: {
      keyword: 'La descripción tiene estas palabras',
      text: 'La descripción significa algo parecido',
      visual: 'La imagen se le parece',
      palette: 'La imagen tiene este color',
      top: 'La mejor coincidencia',
    },
    banners: {
      downloadingSemanticModel: 'Descargando el modelo de búsqueda…',
      indexingCaptions: 'Indexando subtítulos · {{current}} de {{total}}',
      reanalyzing: 'Analizando <strong>{{label}}</strong> de nuevo…',
    },
    counts: {
      clip_one: '{{count}} clip',
      clip_other: '{{count}} clips',
    },
    scope: {
      scopedTo: 'Buscando en {{name}}',
      scopedToAll: 'Buscando en todos los medios',
      allMedia: 'Todos los medios',
    },
    view: {
      list: 'Lista',
      grid: 'Cuadrícula',
    },
    empty: {
      noMatchesTitle: 'Ninguna escena coincide',
      noMatchesPrefix: 'Prueba con otras palabras o busca en',
      noCaptionsTitle: 'Aún no hay escenas que buscar',
      noCaptionsPrefix: 'Elige',
      noCaptionsSuffix: 'en un clip para describir lo que muestra.',
    },
    analyze: {
      title: 'Describir con IA',
    },
  },
}
