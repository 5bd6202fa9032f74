/**
 * Names keyboard keys in French, with symbols instead of words for the two page keys.
 */
export default {
  hotkeys: {
    keys: {
      space: 'Espace',
      enter: 'Entrée',
      escape: 'Échap',
      delete: 'Suppr',
      insert: 'Inser',
      home: 'Début',
      end: 'Fin',
      pageup: '⇞',
      pagedown: '⇟',
      shift: 'Maj',
    },
  },
}
