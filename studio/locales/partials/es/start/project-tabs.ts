/**
 * Spanish wording for the row of open projects and for the question asked before leaving one.
 * Under leave, title and confirm speak of a project, while sequenceTitle and sequenceConfirm speak
 * of switching sequence; saved and stay fit both cases. The assistant group warns that leaving
 * stops its current request but keeps the conversation.
 */
export default {
  projectTabs: {
    label: 'Proyectos abiertos',
    home: 'Inicio',
    newProject: 'Nuevo proyecto',
    rename: 'Cambiar el nombre del proyecto',
    closeTab: 'Cerrar pestaña',
    closeOthers: 'Cerrar las demás pestañas',
    closeRight: 'Cerrar las pestañas de la derecha',
    reopen: 'Reabrir la pestaña cerrada',
    openFailed: 'No se pudo abrir este proyecto',
    saveFailed: 'No se pudo guardar “{{name}}”',
    leave: {
      title: '¿Salir ahora de este proyecto?',
      sequenceTitle: '¿Cambiar ahora de secuencia?',
      saved: 'Tus ediciones se guardan en cualquier caso.',
      stay: 'Quedarme aquí',
      confirm: 'Salir de todos modos',
      sequenceConfirm: 'Cambiar de todos modos',
      assistant: {
        title: 'El asistente sigue trabajando',
        description: 'Al salir se detiene su petición actual. La conversación se conserva.',
      },
    },
  },
}
