/**
 * Brazilian Portuguese text for background tasks. elsewhere marks a result that belongs to another
 * project, and note explains that tasks go on after the editor closes, with results added on
 * return.
 */
export const backgroundTasks = {
  title: 'Tarefas em segundo plano',
  running: 'Em andamento',
  ready: 'Pronto',
  elsewhere: 'Pronto em outro projeto',
  failed: 'Falhou',
  cancelled: 'Cancelado',
  show: 'Mostrar',
  retry: 'Tentar de novo',
  cancel: 'Cancelar',
  dismiss: 'Dispensar',
  note: 'As tarefas continuam quando você fecha o editor. Os resultados entram na Mídia quando você volta.',
  landsHere: '{{label}} aparecerá aqui quando estiver pronto',
  timelineClosed: 'Abra a linha do tempo dele para posicioná-lo.',
}

export default { backgroundTasks }
