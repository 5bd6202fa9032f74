/**
 * French wording for duplicating a project; `copyName` builds the new name, so "Vacances" becomes
 * "Vacances copie".
 */
const projects = {
  duplicate: 'Dupliquer',
  copyName: '{{name}} copie',
  toasts: { duplicateFailed: 'Le projet n’a pas pu être dupliqué' },
}

export default { projects }
