/**
 * Texts for finding scenes by words, meaning, image or colour. signals names what made a scene
 * match, and hints explains the same five keys in a sentence, so a signal added to one needs an
 * entry in the other. The prefix and suffix strings are sentence halves with a control between
 * them, and their word order must still read well around it. The <strong> pair around {{label}} is
 * markup and has to stay balanced.
 */
export default {
  sceneBrowser: {
    open: 'Buscar cenas',
    close: 'Voltar aos recursos',
    results: 'Cenas',
    swatch: 'Cenas nesta cor',
    mode: {
      label: 'Buscar por',
      keyword: 'Palavras',
      semantic: 'Significado',
    },
    signals: {
      keyword: 'Palavras',
      text: 'Significado',
      visual: 'Imagem',
      palette: 'Cor',
      top: 'Melhor',
    },
    hints: {
      keyword: 'A descrição tem estas palavras',
      text: 'A descrição tem um sentido parecido',
      visual: 'A imagem se parece com isso',
      palette: 'A imagem tem esta cor',
      top: 'O melhor resultado',
    },
    banners: {
      downloadingSemanticModel: 'Baixando o modelo de busca…',
      indexingCaptions: 'Indexando legendas · {{current}} de {{total}}',
      reanalyzing: 'Analisando <strong>{{label}}</strong> de novo…',
    },
    counts: {
      clip_one: '{{count}} clipe',
      clip_other: '{{count}} clipes',
    },
    scope: {
      scopedTo: 'Buscando em {{name}}',
      scopedToAll: 'Buscando em toda a mídia',
      allMedia: 'Toda a mídia',
    },
    view: {
      list: 'Lista',
      grid: 'Grade',
    },
    empty: {
      noMatchesTitle: 'Nenhuma cena encontrada',
      noMatchesPrefix: 'Tente outras palavras ou busque em',
      noCaptionsTitle: 'Ainda não há cenas para buscar',
      noCaptionsPrefix: 'Escolha',
      noCaptionsSuffix: 'em um clipe para descrever o que ele mostra.',
    },
    analyze: {
      title: 'Descrever com IA',
    },
  },
}
