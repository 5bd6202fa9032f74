/**
 * Japanese name for the space key, shown in shortcuts.
 */
export default {
  hotkeys: {
    keys: {
      space: 'スペース',
    },
  },
}
