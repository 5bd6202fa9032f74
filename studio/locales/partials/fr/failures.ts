/**
 * Gives the French wording for three failures: no space left while saving, a damaged project file,
 * and a copy that could not be written. The two constants and an inline `export` branch are joined
 * under separate top-level keys.
 */
const editor = {
  saveState: {
    storageFull:
      'Il n’y a plus de place. Libérez de l’espace sur le disque ou supprimez des médias dont aucun projet n’a besoin.',
  },
}

const app = {
  notices: 'Notifications',
  routeError: {
    causeDamaged:
      'Un fichier de ce projet est endommagé et illisible. Remettez-le depuis une sauvegarde ou placez le projet dans la corbeille.',
  },
}

export default { editor, app, export: { dialog: { copyFailed: 'Impossible d’enregistrer la copie' } } }
