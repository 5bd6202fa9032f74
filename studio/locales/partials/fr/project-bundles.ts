/**
 * Holds the French wording for opening an exported project and exporting one, including the stages
 * of an import. `import` and `export` are reserved words but valid as property names. `done`
 * covers an export with nothing left out; `doneWithout` needs both the name and the count of files
 * not found, so 2 gives "sans 2 fichiers introuvables".
 */
const projects = {
  import: {
    open: 'Ouvrir un projet exporté…',
    title: 'Ouvrir un projet exporté',
    hint: 'Ses médias sont extraits dans le dossier de votre choix.',
    file: 'Fichier du projet',
    chooseFile: 'Choisir un fichier…',
    folder: 'Destination',
    chooseFolder: 'Choisir un dossier…',
    projectsFolder: 'Le placer dans le dossier « {{folder}} » à cet endroit',
    start: 'Importer le projet',
    stages: {
      validating: 'Vérification du fichier…',
      media: 'Extraction des médias…',
      project: 'Restauration du projet…',
    },
  },
  export: {
    action: 'Exporter le projet…',
    running: 'Exportation de « {{name}} »…',
    done: '« {{name}} » a été exporté',
    doneWithout_one: '« {{name}} » a été exporté sans {{count}} fichier introuvable',
    doneWithout_other: '« {{name}} » a été exporté sans {{count}} fichiers introuvables',
    failed: 'Impossible d’exporter le projet',
    fileKind: 'Projet Quobrix',
  },
}

/**
 * `projects` also tops other locale objects here, so these branches have to be merged into it and
 * not replace it.
 */
export default { projects }
