/**
 * Holds the Japanese title for the first release entry.
 */
export default {
  changelog: {
    initialRelease: '最初のリリース',
  },
}
