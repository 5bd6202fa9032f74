/**
 * Supplies the German changelog text, a single label for the first release.
 */
export default {
  changelog: {
    initialRelease: 'Erste Version',
  },
}
