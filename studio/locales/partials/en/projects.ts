/**
 * Texts for the project list and for pages that fail. `errorBoundary` has one title for each scope
 * of a crash, from the whole app down to a single part, so the user can tell how much is affected.
 * `routeError` is for a page that could not load: a general title and description, a special pair
 * for a project that is not found, and `cause…` texts that explain trouble with the workspace
 * folder and how to get out of it. The project texts below cover ages, form checks, imports and
 * hotkey presets.
 */
export const app = {
  errorBoundary: {
    appError: 'Quobrix Studio ran into a problem',
    featureError: 'Something went wrong here',
    componentError: 'This part could not be shown',
    unexpectedError: 'An unexpected error occurred.',
    tryAgain: 'Try again',
    reloadPage: 'Reload the page',
  },
  routeError: {
    title: 'Something went wrong',
    description: 'Quobrix Studio could not finish loading this page.',
    projectNotFoundTitle: 'This project can’t be found',
    projectNotFoundDescription:
      'It may have been moved or deleted, or the link is old. The other projects of your workspace are still there.',
    backToProjects: 'Back to projects',
    supportHint: 'If you need help, copy the error details and send them to the developers.',
    copyDetails: 'Copy error details',
    detailsCopied: 'The error details were copied',
    copyFailed: 'The error details could not be copied',
    causePermission:
      'Quobrix Studio lost permission to use the workspace folder. Reconnect it or choose another folder.',
    causeMissing: 'The workspace folder can’t be found. It may have been moved, renamed or deleted.',
    causeUnsupported:
      'The workspace folder is on a drive that does not support everything Quobrix Studio needs, as cloud-synced and network folders often are. A folder on a local disk usually solves it.',
  },
}

/**
 * The limits in `validation` are typed into the sentences, not filled in, so a changed limit has
 * to be changed here as well: width 320 to 7680, height 240 to 4320, frame rate 1 to 240, names up
 * to 100 characters, descriptions up to 500. A frame rate can lie within the range and still be
 * refused by `fpsUnsupported`. In `relativeTime`, a count of 1 picks `daysAgo_one`, "1 day ago".
 * `remappedCount` and `ignoredCount` need no plural pair because no noun follows the number, and
 * i18next falls back to the plain key.
 */
export const projects = {
  relativeTime: {
    justNow: 'just now',
    minutesAgo_one: '{{count}} minute ago',
    minutesAgo_other: '{{count}} minutes ago',
    hoursAgo_one: '{{count}} hour ago',
    hoursAgo_other: '{{count}} hours ago',
    daysAgo_one: '{{count}} day ago',
    daysAgo_other: '{{count}} days ago',
    weeksAgo_one: '{{count}} week ago',
    weeksAgo_other: '{{count}} weeks ago',
    monthsAgo_one: '{{count}} month ago',
    monthsAgo_other: '{{count}} months ago',
    yearsAgo_one: '{{count}} year ago',
    yearsAgo_other: '{{count}} years ago',
  },
  validation: {
    nameRequired: 'Give the project a name.',
    nameTooLong: 'A name has at most 100 characters.',
    nameWhitespace: 'A name needs more than spaces.',
    descriptionTooLong: 'A description has at most 500 characters.',
    widthInteger: 'The width is a whole number.',
    widthMin: 'The width is at least 320 px.',
    widthMax: 'The width is at most 7680 px.',
    heightInteger: 'The height is a whole number.',
    heightMin: 'The height is at least 240 px.',
    heightMax: 'The height is at most 4320 px.',
    fpsMin: 'The frame rate is at least 1.',
    fpsMax: 'The frame rate is at most 240.',
    fpsUnsupported: 'Choose one of the frame rates offered.',
    invalidHexColor: 'Write the color like #1a2b3c.',
  },
  toasts: { createFailed: 'The project could not be created' },
  tryAgain: 'Please try again.',
  import: {
    cannotSelectSystemFolders: 'A system folder can’t be used. Choose another one.',
    selectDestinationFailed: 'The folder could not be selected',
    createFolderFailed: 'The folder “{{folder}}” could not be created',
    importFailed: 'The project could not be imported',
  },
  settings: {
    hotkeys: {
      custom: 'Custom',
      unassigned: 'No key',
      importedCommands_one: '{{count}} command imported',
      importedCommands_other: '{{count}} commands imported',
      remappedCount: '{{count}} mapped to other commands',
      ignoredCount: '{{count}} ignored',
      presetVersion: 'Version {{version}}',
    },
  },
}

/**
 * Both keys are also filled by other partials, so an entry added here must not reuse a path that
 * exists there.
 */
export default { app, projects }
