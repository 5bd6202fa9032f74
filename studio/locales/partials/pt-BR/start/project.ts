/**
 * Brazilian Portuguese messages for projects that were repaired, changed elsewhere, replaced by an
 * older copy, or whose file is gone or damaged. otherVersion builds a project name, so "Demo"
 * becomes "Demo (outras alterações)". fileGone and fileDamaged quote the label “Não salvo. Tentar
 * de novo”, so that wording has to match the control users are told to click.
 */
export default {
  project: {
    repaired: 'Este projeto foi reparado ao abrir',
    planUnreadable: 'Não foi possível ler o plano deste projeto',
    planKept: 'Ele continua no projeto como está.',
    otherVersion: '{{name}} (outras alterações)',
    changedTwice: 'Outro programa alterou as mesmas coisas neste projeto',
    otherVersionKept: 'A versão dele foi mantida como o projeto “{{name}}”.',
    olderCopy: 'Uma cópia mais antiga tomou o lugar do arquivo deste projeto',
    olderCopyKept: 'Seu trabalho continua como está. A cópia foi mantida como o projeto “{{name}}”.',
    fileGone:
      'O arquivo do projeto “{{name}}” sumiu. Seu trabalho ainda está aqui: clique em “Não salvo. Tentar de novo” para gravá-lo novamente.',
    fileDamaged:
      'O arquivo do projeto “{{name}}” está danificado. Seu trabalho ainda está aqui: clique em “Não salvo. Tentar de novo” para gravá-lo novamente. O arquivo danificado fica ao lado.',
  },
}
