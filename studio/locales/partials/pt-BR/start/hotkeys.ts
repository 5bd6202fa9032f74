export default {
  hotkeys: {
    keys: {
      space: 'Espaço',
      enter: 'Enter',
      escape: 'Esc',
      delete: 'Del',
      insert: 'Ins',
      home: 'Home',
      end: 'End',
      pageup: 'PgUp',
      pagedown: 'PgDn',
      tab: 'Tab',
      mod: 'Ctrl',
      alt: 'Alt',
      shift: 'Shift',
    },
  },
}
