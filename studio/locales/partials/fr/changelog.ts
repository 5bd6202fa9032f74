/**
 * French label for the first entry of the change list.
 */
export default {
  changelog: {
    initialRelease: 'Première version',
  },
}
