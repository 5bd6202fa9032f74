/**
 * Korean text for the changelog, with a single entry for the first release.
 */
export default {
  changelog: {
    initialRelease: '첫 출시',
  },
}
