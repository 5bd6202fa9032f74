/**
 * Spanish texts for jobs that go on after the editor is closed. elsewhere marks a result that
 * belongs to another project, and landsHere uses a label to announce where a result will appear.
 */
export const backgroundTasks = {
  title: 'Tareas en segundo plano',
  running: 'En curso',
  ready: 'Listo',
  elsewhere: 'Listo en otro proyecto',
  failed: 'Error',
  cancelled: 'Cancelado',
  show: 'Mostrar',
  retry: 'Reintentar',
  cancel: 'Cancelar',
  dismiss: 'Descartar',
  note: 'Las tareas continúan aunque cierres el editor. Los resultados se añaden a Recursos cuando vuelves.',
  landsHere: '{{label}} aparecerá aquí cuando esté listo',
  timelineClosed: 'Abre su línea de tiempo para colocarlo.',
}

export default { backgroundTasks }
