export default {
  hotkeys: {
    keys: {
      space: 'Leertaste',
      enter: 'Eingabe',
      escape: 'Esc',
      delete: 'Entf',
      insert: 'Einfg',
      home: 'Pos1',
      end: 'Ende',
      pageup: 'Bild↑',
      pagedown: 'Bild↓',
      tab: 'Tab',
      mod: 'Strg',
      alt: 'Alt',
      shift: 'Umschalt',
    },
  },
}
