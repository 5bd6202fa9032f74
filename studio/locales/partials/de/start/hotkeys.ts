/**
 * Spells key names as German keyboards print them, so mod reads "Strg" and delete "Entf".
 */
export default {
  hotkeys: {
    keys: {
      space: 'Leertaste',
      enter: 'Eingabe',
      delete: 'Entf',
      insert: 'Einfg',
      home: 'Pos1',
      end: 'Ende',
      pageup: 'Bild↑',
      pagedown: 'Bild↓',
      mod: 'Strg',
      shift: 'Umschalt',
    },
  },
}
