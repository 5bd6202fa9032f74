export default {
  hotkeys: {
    keys: {
      space: '空格',
      enter: '回车',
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
