/**
 * Words Spanish failure messages for full storage, a damaged project file and a failed copy, the
 * first two also telling the user what to do next.
 */
const editor = {
  saveState: {
    storageFull:
      'No queda espacio. Libera espacio en el disco o elimina archivos multimedia que ningún proyecto necesite.',
  },
}

const app = {
  notices: 'Avisos',
  routeError: {
    causeDamaged:
      'Un archivo de este proyecto está dañado y no se puede leer. Recupéralo de una copia de seguridad o mueve el proyecto a la papelera.',
  },
}

/**
 * `export` is a reserved word, so it can't be a const like its two siblings and is written inline
 * as a property key.
 */
export default { editor, app, export: { dialog: { copyFailed: 'No se pudo guardar la copia' } } }
