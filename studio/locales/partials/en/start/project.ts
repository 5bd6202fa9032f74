/**
 * English texts for trouble found with a project's file, each telling the user what happened and
 * where their work is. otherVersion builds a name, so "Trip" becomes "Trip (other changes)".
 * fileGone and fileDamaged quote the label "Not saved. Try again" word for word and mislead if
 * that label is reworded.
 */
export default {
  project: {
    repaired: 'This project was repaired while it opened',
    planUnreadable: 'The plan of this project could not be read',
    planKept: 'It stays in the project as it is.',
    otherVersion: '{{name}} (other changes)',
    changedTwice: 'Another program changed the same things in this project',
    otherVersionKept: 'Its version is kept as the project “{{name}}”.',
    olderCopy: 'An older copy took the place of this project’s file',
    olderCopyKept: 'Your work stays as it is. The copy is kept as the project “{{name}}”.',
    fileGone:
      'The file of the project “{{name}}” is gone. Your work is still here: press “Not saved. Try again” to write it anew.',
    fileDamaged:
      'The file of the project “{{name}}” is damaged. Your work is still here: press “Not saved. Try again” to write it anew. The damaged file stays beside it.',
  },
}
