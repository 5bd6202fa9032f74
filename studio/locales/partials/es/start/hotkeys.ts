export default {
  hotkeys: {
    keys: {
      space: 'Espacio',
      enter: 'Intro',
      escape: 'Esc',
      delete: 'Supr',
      insert: 'Insert',
      home: 'Inicio',
      end: 'Fin',
      pageup: 'RePág',
      pagedown: 'AvPág',
      tab: 'Tab',
      mod: 'Ctrl',
      alt: 'Alt',
      shift: 'Mayús',
    },
  },
}
