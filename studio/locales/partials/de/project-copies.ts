/**
 * Holds German texts for duplicating projects; the name Urlaub becomes "Urlaub Kopie".
 */
const projects = {
  duplicate: 'Duplizieren',
  copyName: '{{name}} Kopie',
  toasts: { duplicateFailed: 'Das Projekt konnte nicht dupliziert werden' },
}

export default { projects }
