/**
 * Reports in German what happened to a project's file and where the other copy went. The messages
 * come as a headline and a "Kept" sentence that says nothing was lost. fileGone and fileDamaged
 * quote a label the user should look for, so the quotation has to follow that label's wording.
 */
export default {
  project: {
    repaired: 'Dieses Projekt wurde beim Öffnen repariert',
    planUnreadable: 'Der Plan dieses Projekts konnte nicht gelesen werden',
    planKept: 'Er bleibt unverändert im Projekt.',
    otherVersion: '{{name}} (andere Änderungen)',
    changedTwice: 'Ein anderes Programm hat in diesem Projekt dasselbe geändert',
    otherVersionKept: 'Seine Fassung bleibt als Projekt „{{name}}“ erhalten.',
    olderCopy: 'Eine ältere Kopie hat die Datei dieses Projekts ersetzt',
    olderCopyKept: 'Deine Arbeit bleibt, wie sie ist. Die Kopie liegt jetzt im Projekt „{{name}}“.',
    fileGone:
      'Die Datei des Projekts „{{name}}“ ist weg. Deine Arbeit ist noch da: Mit „Nicht gespeichert. Erneut versuchen“ wird sie neu geschrieben.',
    fileDamaged:
      'Die Datei des Projekts „{{name}}“ ist beschädigt. Deine Arbeit ist noch da: Mit „Nicht gespeichert. Erneut versuchen“ wird sie neu geschrieben. Die beschädigte Datei bleibt daneben liegen.',
  },
}
