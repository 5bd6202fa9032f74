/**
 * Turkish names for the space and tab keys in shortcuts.
 */
export default {
  hotkeys: {
    keys: {
      space: 'Boşluk',
      tab: 'Sekme',
    },
  },
}
