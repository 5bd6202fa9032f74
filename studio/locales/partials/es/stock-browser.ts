/**
 * Spanish wording for searching Pexels and adding a result to the timeline. The plural videos and
 * photos stand alone and are capitalized, while the entries in kinds are lowercase because they
 * land mid-sentence: "Añadir foto de stock 42 a la línea de tiempo".
 */
export default {
  stockBrowser: {
    search: 'Buscar en Pexels',
    kind: 'Qué buscar',
    videos: 'Vídeos',
    photos: 'Fotos',
    kinds: {
      video: 'vídeo',
      image: 'foto',
    },
    addToTimeline: 'Añadir {{kind}} de stock {{id}} a la línea de tiempo',
    loading: 'Buscando…',
    empty: 'No se encontró nada',
    error: 'La búsqueda no ha funcionado',
    more: 'Mostrar más',
    credit: 'Vídeos y fotos de Pexels',
    adding: 'Añadiendo {{label}} a la línea de tiempo…',
    added: '{{label}} está en la línea de tiempo',
  },
}
