/**
 * Brazilian Portuguese texts for a full disk, an unreadable project file and a failed copy. Each
 * message states the problem, and the first two also say what the user can do next.
 */
const editor = {
  saveState: {
    storageFull: 'Não há mais espaço. Libere espaço no disco ou exclua mídias de que nenhum projeto precisa.',
  },
}

const app = {
  notices: 'Avisos',
  routeError: {
    causeDamaged:
      'Um arquivo deste projeto está danificado e não pode ser lido. Recupere-o de um backup ou mova o projeto para a lixeira.',
  },
}

export default { editor, app, export: { dialog: { copyFailed: 'Não foi possível salvar a cópia' } } }
