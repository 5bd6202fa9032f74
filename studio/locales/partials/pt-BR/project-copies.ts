/**
 * Texts for duplicating a project; "Intro" becomes "Intro cópia".
 */
const projects = {
  duplicate: 'Duplicar',
  copyName: '{{name}} cópia',
  toasts: { duplicateFailed: 'Não foi possível duplicar o projeto' },
}

export default { projects }
