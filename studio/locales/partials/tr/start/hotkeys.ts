export default {
  hotkeys: {
    keys: {
      home: 'Home',
      end: 'End',
      space: 'Boşluk',
      tab: 'Sekme',
    },
  },
}
