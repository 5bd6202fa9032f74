/**
 * Brazilian Portuguese label for the first release.
 */
export default {
  changelog: {
    initialRelease: 'Primeira versão',
  },
}
