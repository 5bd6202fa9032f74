/**
 * Holds German texts for failures: full storage, a damaged project file and a copy that could not
 * be saved.
 */
const editor = {
  saveState: {
    storageFull:
      'Es ist kein Platz mehr. Schaffe Platz auf der Festplatte oder lösche Medien, die kein Projekt braucht.',
  },
}

const app = {
  notices: 'Mitteilungen',
  routeError: {
    causeDamaged:
      'Eine Datei dieses Projekts ist beschädigt und lässt sich nicht lesen. Hole sie aus einer Sicherung zurück oder lege das Projekt in den Papierkorb.',
  },
}

/**
 * export is a reserved word, allowed as a property name but not as a constant, so this group is
 * written inline.
 */
export default {
  editor,
  app,
  export: { dialog: { copyFailed: 'Die Kopie konnte nicht gespeichert werden' } },
}
