/**
 * Words project duplication; `copyName` forms the new name, so "Viaje" becomes "Viaje copia".
 */
const projects = {
  duplicate: 'Duplicar',
  copyName: '{{name}} copia',
  toasts: { duplicateFailed: 'No se pudo duplicar el proyecto' },
}

export default { projects }
