/**
 * Holds German messages about repaired, conflicting, missing or too new project files. They say
 * what has been kept, so that the user does not fear a loss. fileGone quotes the wording of a save
 * message, which therefore has to match the interface.
 */
export default {
  project: {
    repaired: 'Dieses Projekt wurde beim Öffnen repariert',
    planUnreadable: 'Der Plan dieses Projekts konnte nicht gelesen werden',
    planKept: 'Er bleibt unverändert im Projekt.',
    otherVersion: '{{name}} (andere Änderungen)',
    changedTwice: 'Ein anderes Programm hat in diesem Projekt dasselbe geändert',
    otherVersionKept: 'Seine Fassung bleibt als Projekt „{{name}}“ erhalten.',
    fileGone:
      'Die Datei des Projekts „{{name}}“ ist weg. Deine Arbeit ist noch da: Mit „Nicht gespeichert. Erneut versuchen“ wird sie neu geschrieben.',
    savedByNewerVersion:
      'Dieses Projekt wurde mit einer neueren Version von Studio gespeichert. Aktualisiere Studio, um es zu öffnen.',
  },
}
