/**
 * Brazilian Portuguese texts for the open-project tabs and the dialog shown before leaving one.
 * The dialog has separate titles and confirm labels for leaving a project and for switching
 * sequence, while saved and stay fit both cases. The nested assistant texts warn that leaving
 * interrupts the current request but keeps the conversation.
 */
export default {
  projectTabs: {
    label: 'Projetos abertos',
    home: 'Início',
    newProject: 'Novo projeto',
    rename: 'Renomear projeto',
    closeTab: 'Fechar aba',
    closeOthers: 'Fechar as outras abas',
    closeRight: 'Fechar as abas à direita',
    reopen: 'Reabrir aba fechada',
    openFailed: 'Não foi possível abrir este projeto',
    saveFailed: 'Não foi possível salvar “{{name}}”',
    leave: {
      title: 'Sair deste projeto agora?',
      sequenceTitle: 'Trocar de sequência agora?',
      saved: 'Suas edições são salvas de qualquer forma.',
      stay: 'Ficar aqui',
      confirm: 'Sair mesmo assim',
      sequenceConfirm: 'Trocar mesmo assim',
      assistant: {
        title: 'O assistente ainda está trabalhando',
        description: 'Ao sair, o pedido atual é interrompido. A conversa é mantida.',
      },
    },
  },
}
