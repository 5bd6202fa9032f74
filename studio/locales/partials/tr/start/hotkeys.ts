export default {
  hotkeys: {
    keys: {
      space: 'Boşluk',
      enter: 'Enter',
      escape: 'Esc',
      delete: 'Del',
      insert: 'Ins',
      home: 'Home',
      end: 'End',
      pageup: 'PgUp',
      pagedown: 'PgDn',
      tab: 'Sekme',
      mod: 'Ctrl',
      alt: 'Alt',
      shift: 'Shift',
    },
  },
}
