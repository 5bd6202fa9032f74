/**
 * Words the animation browser, from search and paging to import. The `license` tag pair in the
 * attribution marks the words that get their own element, so both tags must survive edits while
 * the text between them may change. `by` and `ofTotal` are fragments: with a total of 12 the
 * latter reads "de 12".
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Buscar animaciones',
    categories: {
      featured: 'Destacadas',
      popular: 'Populares',
      recent: 'Recientes',
    },
    addToMedia: 'Añadir a Recursos',
    added: 'Añadida',
    importFailed: 'No se pudo importar. Haz clic para reintentar.',
    by: 'de {{author}}',
    empty: 'Ninguna animación coincide',
    error: 'No se pudieron cargar las animaciones',
    retry: 'Reintentar',
    previous: 'Página anterior',
    next: 'Página siguiente',
    goToPage: 'Página',
    ofTotal: 'de {{total}}',
    attributionNote:
      'Animaciones gratuitas de LottieFiles con la <license>Lottie Simple License</license>. Menciona a su autor cuando publiques.',
  },
}
