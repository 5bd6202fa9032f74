/**
 * Holds the German texts for opening an exported project and for exporting one. doneWithout comes
 * as two whole sentences because noun and verb both change with the number: count 1 ends in "die
 * nicht zu finden ist", count 3 in "die nicht zu finden sind". The import stages name checking,
 * unpacking media and restoring the project separately.
 */
const projects = {
  import: {
    open: 'Exportiertes Projekt öffnen …',
    title: 'Exportiertes Projekt öffnen',
    hint: 'Seine Medien werden in den Ordner entpackt, den du wählst.',
    file: 'Projektdatei',
    chooseFile: 'Datei wählen …',
    folder: 'Zielordner',
    chooseFolder: 'Ordner wählen …',
    projectsFolder: 'Dort im Ordner „{{folder}}“ ablegen',
    start: 'Projekt importieren',
    stages: {
      validating: 'Datei wird geprüft …',
      media: 'Medien werden entpackt …',
      project: 'Projekt wird wiederhergestellt …',
    },
  },
  export: {
    action: 'Projekt exportieren …',
    running: '„{{name}}“ wird exportiert …',
    done: '„{{name}}“ wurde exportiert',
    doneWithout_one: '„{{name}}“ wurde ohne {{count}} Datei exportiert, die nicht zu finden ist',
    doneWithout_other: '„{{name}}“ wurde ohne {{count}} Dateien exportiert, die nicht zu finden sind',
    failed: 'Das Projekt konnte nicht exportiert werden',
    fileKind: 'Quobrix-Projekt',
  },
}

export default { projects }
