/**
 * Brazilian Portuguese key names for shortcuts, nested under keys so that they stay apart from
 * other shortcut texts.
 */
export default {
  hotkeys: {
    keys: {
      space: 'Espaço',
    },
  },
}
