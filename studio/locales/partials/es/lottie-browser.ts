export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Buscar animaciones',
  clearSearch: 'Borrar búsqueda',
  categories: { featured: 'Destacadas', popular: 'Populares', recent: 'Recientes' },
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
}

export const stockBrowser = {
  search: 'Buscar en Pexels',
  kind: 'Qué buscar',
  videos: 'Videos',
  photos: 'Fotos',
  kinds: {
    video: 'video',
    image: 'foto',
  },
  addToTimeline: 'Añadir {{kind}} de stock {{id}} a la línea de tiempo',
  loading: 'Buscando…',
  empty: 'No se encontró nada',
  error: 'La búsqueda no ha funcionado',
  more: 'Mostrar más',
  credit: 'Videos y fotos de Pexels',
  adding: 'Añadiendo {{label}} a la línea de tiempo…',
  added: '{{label}} está en la línea de tiempo',
}

export default { lottieBrowser, stockBrowser }
