/**
 * Texts for a new web version and for the update cycle from check to restart. readyVersion needs a
 * version number; ready says the same without one. The reload choices separate saving first from
 * dropping unsaved work.
 */
export default {
  appShell: {
    newVersionAvailable: 'Há uma nova versão do Quobrix Studio.',
    saveAndReload: 'Salvar e recarregar',
    reloadWithoutSaving: 'Recarregar sem salvar',
    update: {
      checking: 'Procurando atualizações…',
      downloading: 'Baixando a atualização. Você pode continuar trabalhando.',
      readyVersion: 'A versão {{version}} foi baixada. Reinicie para instalá-la.',
      ready: 'Uma atualização foi baixada. Reinicie para instalá-la.',
      upToDate: 'Atualizado. Última verificação: {{time}}.',
      automatic: 'As atualizações são procuradas automaticamente.',
      off: 'As atualizações automáticas estão desativadas.',
      restart: 'Reiniciar para atualizar',
    },
  },
}
