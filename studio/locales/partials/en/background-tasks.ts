/**
 * Names the states and actions of background work in English. More texts for the same
 * backgroundTasks root stand in editor-shell.ts under different keys, so the two sets can be
 * joined without a clash.
 */
export const backgroundTasks = {
  title: 'Background work',
  running: 'Running',
  ready: 'Ready',
  elsewhere: 'Ready in another project',
  failed: 'Failed',
  cancelled: 'Cancelled',
  show: 'Show',
  retry: 'Try again',
  cancel: 'Cancel',
  dismiss: 'Dismiss',
  note: 'Work keeps running when you close the editor. Results are added to Assets when you come back.',
  landsHere: '{{label}} lands here when it is ready',
  timelineClosed: 'Open its timeline to place it.',
}

export default { backgroundTasks }
