/**
 * Holds the Chinese names of two keys, under hotkeys.keys.
 */
export default {
  hotkeys: {
    keys: {
      space: '空格',
      enter: '回车',
    },
  },
}
