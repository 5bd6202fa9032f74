/**
 * Holds the English name for the first changelog entry.
 */
export default {
  changelog: {
    initialRelease: 'Initial release',
  },
}
