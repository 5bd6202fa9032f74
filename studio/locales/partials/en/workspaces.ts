/**
 * English texts for where projects are stored, for bringing them from the browser into a folder
 * and for the trash. Entries ending in _one and _other are plural forms chosen by count: 1 gives
 * "1 project is now in" the folder, 4 gives "4 projects are now in" it. English puts 0 under
 * _other, so browserEmpty has its own wording for a browser without projects. bringAlong_one
 * leaves the number out because "the project" already says it.
 */
const workspaces = {
  title: 'Where your projects are kept',
  text: 'In a folder of yours you can see them, copy them and back them up.',
  browser: 'This browser',
  browserFacts_one: '{{count}} project. Clearing the browser’s data deletes it.',
  browserFacts_other: '{{count}} projects. Clearing the browser’s data deletes them.',
  browserEmpty: 'No projects',
  chosen: 'Folder, chosen {{time}}',
  isOpen: 'Open now',
  choose: 'Choose a folder…',
  forget: 'Remove {{name}} from the list',
  forgetHint: 'Remove from the list. The folder stays as it is.',
  bringAlong_one: 'Bring the project of this browser along',
  bringAlong_other: 'Bring the {{count}} projects of this browser along',
  bringHere: 'Bring here',
  copyHere: 'Copy projects from a folder…',
  copyHint:
    'For projects of Studio in your browser: choose a folder for them there, then pick it here. They stay there too.',
  noneInFolder: '“{{name}}” holds no projects of Studio in your browser.',
  moving: 'Bringing your projects along',
  moved_one: '{{count}} project is now in “{{name}}”',
  moved_other: '{{count}} projects are now in “{{name}}”',
  someLeft_one: '{{count}} project is still in this browser',
  someLeft_other: '{{count}} projects are still in this browser',
  moveFailed: 'Your projects are still in this browser',
  otherVersion: 'The folder already holds another version of it. Open both and keep the one you need.',
  refused: 'Studio may not use “{{name}}”. Choose the folder again and allow access, or take another one.',
  noFolders:
    'This browser can’t open folders, so your projects stay in its own storage. In Chrome or Edge they can live in a folder of yours.',
  accessLost: {
    title: 'Studio may no longer use “{{name}}”',
    text: 'Until you allow it again, nothing can be saved.',
  },
}

/**
 * Covers a folder the user has not allowed: its name fills the description, and the browser's own
 * storage is offered instead.
 */
const auth = {
  workspaceRefusedDescription:
    'Without your permission “{{name}}” stays closed. Allow access, or choose the folder again if your browser no longer asks.',
  workspaceUseBrowser: 'Use this browser’s storage',
}

/**
 * backupName turns "Trip" into "Trip (before the update)". The 30 days are written into the text
 * with no placeholder, so they have to be kept equal to the real period by hand. confirmText tells
 * users that media shared with another project stay.
 */
const projects = {
  backupName: '{{name}} (before the update)',
  trash: {
    title: 'Trash',
    text: 'After 30 days in the trash a project is deleted for good.',
    empty: 'The trash is empty.',
    deleted: 'Deleted {{time}}',
    putBack: 'Put back',
    deleteForGood: 'Delete for good',
    confirm: 'Delete “{{name}}” for good?',
    confirmText: 'Its media go too, unless another project uses them. This can’t be undone.',
  },
}

export default { workspaces, auth, projects }
