/**
 * Words the French notices about project files that were repaired, replaced, changed elsewhere or
 * lost. Several come as a headline plus a Kept text that says what was preserved, so the two
 * should be edited together. The fileGone and fileDamaged texts quote a button label, which must
 * stay identical to the button.
 */
export default {
  project: {
    repaired: 'Ce projet a été réparé à l’ouverture',
    planUnreadable: 'Impossible de lire le plan de ce projet',
    planKept: 'Il reste tel quel dans le projet.',
    otherVersion: '{{name}} (autres modifications)',
    changedTwice: 'Un autre programme a modifié les mêmes éléments de ce projet',
    otherVersionKept: 'Sa version est conservée dans le projet « {{name}} ».',
    olderCopy: 'Une copie plus ancienne a pris la place du fichier de ce projet',
    olderCopyKept: 'Votre travail reste tel quel. La copie est conservée dans le projet « {{name}} ».',
    fileGone:
      'Le fichier du projet « {{name}} » a disparu. Votre travail est toujours là : cliquez sur « Non enregistré. Réessayer » pour l’écrire à nouveau.',
    fileDamaged:
      'Le fichier du projet « {{name}} » est endommagé. Votre travail est toujours là : cliquez sur « Non enregistré. Réessayer » pour l’écrire à nouveau. Le fichier endommagé reste à côté.',
  },
}
