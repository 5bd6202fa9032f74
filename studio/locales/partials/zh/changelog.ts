/**
 * Simplified Chinese changelog label for the first release.
 */
export default {
  changelog: {
    initialRelease: '首个版本',
  },
}
