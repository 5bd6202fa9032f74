/**
 * The Spanish changelog text for the first release.
 */
export default {
  changelog: {
    initialRelease: 'Primera versión',
  },
}
