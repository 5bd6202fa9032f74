/**
 * English texts for project tabs and for the question asked before leaving. The leave group serves
 * two cases: title and confirm speak of leaving a project, sequenceTitle and sequenceConfirm of
 * switching sequence, while saved and stay are worded to fit both.
 */
export default {
  projectTabs: {
    label: 'Open projects',
    home: 'Home',
    newProject: 'New project',
    rename: 'Rename project',
    closeTab: 'Close tab',
    closeOthers: 'Close other tabs',
    closeRight: 'Close tabs to the right',
    reopen: 'Reopen closed tab',
    openFailed: 'This project could not open',
    saveFailed: 'Could not save “{{name}}”',
    leave: {
      title: 'Leave this project now?',
      sequenceTitle: 'Switch sequence now?',
      saved: 'Your edits are saved either way.',
      stay: 'Stay here',
      confirm: 'Leave anyway',
      sequenceConfirm: 'Switch anyway',
      assistant: {
        title: 'The assistant is still working',
        description: 'Leaving stops its current request. The conversation is kept.',
      },
    },
  },
}
