/**
 * Spanish wording for the notice of a new version and for the states of an update. The two ready
 * texts differ in whether a version number is at hand: readyVersion needs {{version}}, ready reads
 * correctly without one. The upToDate text expects {{time}} already formatted for display.
 */
export default {
  appShell: {
    newVersionAvailable: 'Hay una nueva versión de Quobrix Studio.',
    saveAndReload: 'Guardar y recargar',
    reloadWithoutSaving: 'Recargar sin guardar',
    update: {
      checking: 'Buscando actualizaciones…',
      downloading: 'Descargando la actualización. Puedes seguir trabajando.',
      readyVersion: 'La versión {{version}} está descargada. Reinicia para instalarla.',
      ready: 'Hay una actualización descargada. Reinicia para instalarla.',
      upToDate: 'Actualizado. Última comprobación: {{time}}.',
      automatic: 'Las actualizaciones se buscan automáticamente.',
      off: 'Las actualizaciones automáticas están desactivadas.',
      restart: 'Reiniciar para actualizar',
    },
  },
}
