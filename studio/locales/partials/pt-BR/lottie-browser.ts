/**
 * Texts for searching, paging through and importing Lottie animations. goToPage and ofTotal are
 * two halves meant to be read around a page number, as in "Página 2 de 14". The <license> pair in
 * the attribution marks the words to be rendered as an element, so both tags must survive any
 * rewording.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Buscar animações',
    categories: {
      featured: 'Destaques',
      popular: 'Populares',
      recent: 'Recentes',
    },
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
  },
}
