/**
 * Words media maintenance and its outcomes. `action` receives a finished label, so "Vaciar cachés"
 * gives "Vaciar cachés: hecho". `detail` follows "con error" without a space, so the value has to
 * bring its own separator, and an empty one leaves a complete sentence. In the
 * `itemsUpdatedFailed` pair the plural follows the updated items, not the failures: count 1 and
 * failed 3 give "Se actualizó 1 elemento. Con error: 3".
 */
export default {
  settings: {
    maintenance: {
      title: 'Mantenimiento de medios',
      clearCaches: 'Vaciar cachés',
      clearProxies: 'Eliminar proxies',
      regenerateThumbnails: 'Rehacer miniaturas',
      success: '{{action}}: hecho',
      partial: '{{action}}: hecho en parte',
      failure: '{{action}}: ha fallado',
    },
    feedback: {
      filesMissing: 'Faltan los archivos de estos medios: {{names}}.',
      noMediaNeededUpdating: 'No había medios que actualizar.',
      completedForItems_one: '{{action}}: {{count}} elemento completado.',
      completedForItems_other: '{{action}}: {{count}} elementos completados.',
      couldntProcessItems_one: '{{action}}: {{count}} elemento con error{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}} elementos con error{{detail}}',
      partialOutcome: '{{action}}: {{succeeded}} de {{total}} completados. Con error: {{failed}}',
    },
    toasts: {
      itemsUpdated_one: 'Se actualizó {{count}} elemento',
      itemsUpdated_other: 'Se actualizaron {{count}} elementos',
      itemsUpdatedFailed_one: 'Se actualizó {{count}} elemento. Con error: {{failed}}',
      itemsUpdatedFailed_other: 'Se actualizaron {{count}} elementos. Con error: {{failed}}',
    },
  },
}
