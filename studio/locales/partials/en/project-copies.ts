/**
 * Texts for duplicating a project; "Trailer" gives a copy named "Trailer copy".
 */
const projects = {
  duplicate: 'Duplicate',
  copyName: '{{name}} copy',
  toasts: { duplicateFailed: 'The project could not be duplicated' },
}

export default { projects }
