export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Buscar animações',
  clearSearch: 'Limpar busca',
  categories: { featured: 'Destaques', popular: 'Populares', recent: 'Recentes' },
  addToMedia: 'Adicionar à Mídia',
  added: 'Adicionada',
  importFailed: 'A importação falhou. Clique para tentar de novo.',
  by: 'de {{author}}',
  empty: 'Nenhuma animação encontrada',
  error: 'Não foi possível carregar as animações',
  retry: 'Tentar de novo',
  previous: 'Página anterior',
  next: 'Próxima página',
  goToPage: 'Página',
  ofTotal: 'de {{total}}',
  attributionNote:
    'Animações gratuitas do LottieFiles sob a <license>Lottie Simple License</license>. Dê crédito ao autor quando publicar.',
}

export const stockBrowser = {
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
}

export default { lottieBrowser, stockBrowser }
