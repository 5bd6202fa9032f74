/**
 * Short Spanish words shared by many controls; mixed means differing values.
 */
export default {
  common: {
    cancel: 'Cancelar',
    close: 'Cerrar',
    color: 'Color',
    delete: 'Eliminar',
    mixed: 'Varios',
    more: 'Más',
    retry: 'Reintentar',
    tryAgain: 'Inténtalo de nuevo.',
    apply: 'Aplicar',
  },
}
