/**
 * Texts for browsing, previewing and saving reusable looks, text styles, fills and motion. Salvas
 * and Salva are feminine to agree with predefinição, the word used for a preset, so replacing that
 * noun means changing those endings too. sampleText and newText are sample wording shown as
 * content rather than labels. The noCut message states a precondition: a transition needs two
 * clips that touch.
 */
export default {
  library: {
    search: 'Buscar na biblioteca',
    none: 'Nada encontrado para “{{query}}”.',
    sampleText: 'Seu título',
    newText: 'Seu texto aqui',
    noCut: 'Uma transição precisa de dois clipes encostados.',
    looks: 'Looks',
    saved: 'Salvas',
    save: 'Salvar',
    rename: 'Renomear',
    savedFor: 'Salva',
    design: 'Design',
    textStyles: {
      essential: 'Essenciais',
      broadcast: 'Televisão',
      editorial: 'Editorial',
      launch: 'Lançamento',
      social: 'Redes sociais',
    },
    fills: {
      title: 'Fundos',
      solid: 'Cor sólida',
      gradient: 'Gradiente',
    },
    animated: {
      text: 'Texto',
      motion: 'Clipes',
    },
    parts: {
      carried: 'Entra na predefinição',
      left: 'Fica no clipe',
    },
    direction: 'Direção',
    directions: {
      'from-left': 'Da esquerda',
      'from-right': 'Da direita',
      'from-top': 'De cima',
      'from-bottom': 'De baixo',
    },
    pace: 'Ritmo',
    linear: 'Uniforme',
  },
}
