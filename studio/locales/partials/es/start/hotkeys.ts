/**
 * Spanish names for keyboard keys, looked up by lowercase key name, such as pagedown for "AvPág".
 */
export default {
  hotkeys: {
    keys: {
      space: 'Espacio',
      enter: 'Intro',
      delete: 'Supr',
      insert: 'Insert',
      home: 'Inicio',
      end: 'Fin',
      pageup: 'RePág',
      pagedown: 'AvPág',
      shift: 'Mayús',
    },
  },
}
