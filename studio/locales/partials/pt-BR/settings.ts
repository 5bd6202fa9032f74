/**
 * Texts for media maintenance and its results. The colon after {{action}} keeps the sentence
 * correct whatever the gender or number of the action, as in "Limpar caches: concluído".
 * {{detail}} follows the verb with no space, so its value must bring its own separator. With 3 of
 * 5 done, partialOutcome reads "3 de 5 concluídos" and then names the failures.
 */
export default {
  settings: {
    maintenance: {
      title: 'Manutenção de mídia',
      clearCaches: 'Limpar caches',
      clearProxies: 'Excluir proxies',
      regenerateThumbnails: 'Refazer miniaturas',
      success: '{{action}}: concluído',
      partial: '{{action}}: concluído em parte',
      failure: '{{action}}: falhou',
    },
    feedback: {
      filesMissing: 'Faltam os arquivos destas mídias: {{names}}.',
      noMediaNeededUpdating: 'Nenhuma mídia precisava de atualização.',
      completedForItems_one: '{{action}}: {{count}} item concluído.',
      completedForItems_other: '{{action}}: {{count}} itens concluídos.',
      couldntProcessItems_one: '{{action}}: {{count}} item falhou{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}} itens falharam{{detail}}',
      partialOutcome: '{{action}}: {{succeeded}} de {{total}} concluídos. Falharam: {{failed}}',
    },
    toasts: {
      itemsUpdated_one: '{{count}} item foi atualizado',
      itemsUpdated_other: '{{count}} itens foram atualizados',
      itemsUpdatedFailed_one: '{{count}} item foi atualizado. Falharam: {{failed}}',
      itemsUpdatedFailed_other: '{{count}} itens foram atualizados. Falharam: {{failed}}',
    },
  },
}
