/**
 * Turkish label for the first release entry in the change log.
 */
export default {
  changelog: {
    initialRelease: 'İlk sürüm',
  },
}
