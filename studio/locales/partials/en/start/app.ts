/**
 * English texts for failures that reach the whole app and for saving a copy of a project.
 * routeError pairs a title with a description for a general failure, a project that can't be found
 * and a page that doesn't exist, and adds four causes about damaged files and the workspace
 * folder. errorBoundary words the same kind of trouble at three sizes: app, feature and component.
 * The copy texts follow one job from running to done or failed, and done needs both a name and a
 * folder. Curly apostrophes matter here, since a straight one would end the single-quoted string.
 */
export default {
  app: {
    notices: 'Notices',
    routeError: {
      causeDamaged:
        'A file of this project is damaged and can’t be read. Put it back from a backup, or move the project to the trash.',
      title: 'Something went wrong',
      description: 'Quobrix Studio could not finish loading this page.',
      projectNotFoundTitle: 'This project can’t be found',
      projectNotFoundDescription:
        'It may have been moved or deleted, or the link is old. The other projects of your workspace are still there.',
      pageNotFoundTitle: 'This page doesn’t exist',
      pageNotFoundDescription:
        'The address may be mistyped, or the link is old. Your projects are still there.',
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
    errorBoundary: {
      appError: 'Quobrix Studio ran into a problem',
      featureError: 'Something went wrong here',
      componentError: 'This part could not be shown',
      unexpectedError: 'An unexpected error occurred.',
      tryAgain: 'Try again',
      reloadPage: 'Reload the page',
    },
    projectSaveFailed: 'The project could not be saved',
    storageFull: 'There is no room left. Free some space on the disk, or delete media that no project needs.',
    copyRunning: '“{{name}}” is being copied…',
    copyDone: '“{{name}}” was saved in the folder “{{folder}}”',
    copyFailed: 'The copy could not be saved',
  },
}
