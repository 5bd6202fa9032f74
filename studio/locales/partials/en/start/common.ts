/**
 * Short English words for buttons and values, kept general enough to share between screens.
 */
export default {
  common: {
    cancel: 'Cancel',
    close: 'Close',
    color: 'Color',
    delete: 'Delete',
    mixed: 'Mixed',
    more: 'More',
    retry: 'Retry',
    tryAgain: 'Please try again.',
    apply: 'Apply',
  },
}
