/**
 * Messages for things that fail while saving, opening or copying. They are spread over three
 * top-level keys, so each lands beside the texts of the area that shows it.
 */
const editor = {
  saveState: {
    storageFull: 'There is no room left. Free some space on the disk, or delete media that no project needs.',
  },
}

/**
 * `routeError` also exists in the project texts with the other causes, so the two must be merged
 * in depth; a shallow merge would drop one set.
 */
const app = {
  notices: 'Notices',
  routeError: {
    causeDamaged:
      'A file of this project is damaged and can’t be read. Put it back from a backup, or move the project to the trash.',
  },
}

/**
 * `export.dialog` sits next to the settings, progress and preflight texts of the same `export`
 * key.
 */
export default { editor, app, export: { dialog: { copyFailed: 'The copy could not be saved' } } }
