/**
 * Korean name for the space key, under hotkeys.keys.
 */
export default {
  hotkeys: {
    keys: {
      space: '스페이스',
    },
  },
}
