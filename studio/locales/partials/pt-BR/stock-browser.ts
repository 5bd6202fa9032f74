/**
 * Brazilian Portuguese texts for searching Pexels and adding results to the timeline. The kinds
 * words are lower case because they fit inside a sentence, unlike the videos and photos labels:
 * "vídeo" and 42 give "Adicionar vídeo 42 do banco de mídia à linha do tempo".
 */
export default {
  stockBrowser: {
    search: 'Buscar no Pexels',
    kind: 'O que buscar',
    videos: 'Vídeos',
    photos: 'Fotos',
    kinds: {
      video: 'vídeo',
      image: 'foto',
    },
    addToTimeline: 'Adicionar {{kind}} {{id}} do banco de mídia à linha do tempo',
    loading: 'Buscando…',
    empty: 'Nada foi encontrado',
    error: 'A busca não funcionou',
    more: 'Mostrar mais',
    credit: 'Vídeos e fotos fornecidos pela Pexels',
    adding: 'Adicionando {{label}} à linha do tempo…',
    added: '{{label}} está na linha do tempo',
  },
}
