/**
 * Brazilian Portuguese text for making presenter videos, applying animations and turning generated
 * motion into keyframes. The strings ask, askPicture and askAudio are whole requests, not labels:
 * ask combines {{presenter}}, {{voice}} and {{script}}, askPicture puts {{picture}} in the
 * presenter's place, and askAudio needs only {{presenter}} and {{audio}}. The script comes last,
 * after a colon, so that long text doesn't break up the instruction. animatePresets gives separate
 * reasons for a refusal, such as a short clip or the wrong clip type.
 */
export const editor = {
  create: {
    working: 'Trabalhando…',
    failed: 'Não funcionou. Tente de novo.',
    askInstead: 'Pedir ao assistente',
    avatar: {
      choose: 'Escolher um apresentador',
      upload: 'Enviar',
      uploadFailed: 'Esse arquivo não pode ser usado aqui.',
      script: 'O que o apresentador diz',
      placeholder: 'Escreva o que o apresentador diz…',
      audioField: 'O que ele diz',
      pickAudio: 'Escolha um arquivo de áudio na Mídia',
      noAudio: 'Ainda não há áudio na Mídia',
      ask: 'Faça {{presenter}} apresentar este roteiro com a voz {{voice}}: {{script}}',
      askPicture:
        'Crie um vídeo de avatar em que a imagem {{picture}} apresenta este roteiro com a voz {{voice}}: {{script}}',
      askAudio: 'Crie um vídeo de avatar em que {{presenter}} fala o arquivo de áudio {{audio}}',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Buscar animações',
    clearSearch: 'Limpar busca',
    appliedToast: '{{name}} foi aplicada',
    transitionBlocked: 'A transição do clipe não deixa espaço para esta animação.',
    noRoom: 'O clipe é curto demais para esta animação.',
    groupStates: 'Este grupo se move pelos próprios estados. Anime uma camada dentro dele.',
    applyFailed: 'Não foi possível aplicar a animação.',
    saveFailed: 'Não foi possível salvar a animação',
    selectClipFirst: 'Selecione um clipe primeiro',
    incompatibleType: 'Esta animação foi feita para outro tipo de clipe: {{type}}.',
    incompatibleProperty: 'O clipe não tem uma das propriedades que esta animação move.',
  },
  animateStages: {
    presetParameters: 'Opções',
    presetParametersHint: 'Elas alteram a animação selecionada.',
  },
  motionGenerator: {
    duration: 'Duração',
    intensity: 'Intensidade',
    bakeConfirmTitle: 'Converter este movimento em quadros-chave?',
    bakeConfirmDescription:
      'Você poderá editar cada quadro-chave, mas as opções do movimento gerado deixarão de valer.',
    bakeConfirmAction: 'Criar quadros-chave',
  },
}

/**
 * color-panel.ts and editor-shell.ts export an editor key too, so combining them needs a deep
 * merge.
 */
export default { editor }
