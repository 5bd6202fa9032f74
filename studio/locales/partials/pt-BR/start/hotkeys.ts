export default {
  hotkeys: {
    keys: {
      home: 'Home',
      end: 'End',
      space: 'Espaço',
    },
  },
}
