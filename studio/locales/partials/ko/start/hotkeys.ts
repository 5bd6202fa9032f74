export default {
  hotkeys: {
    keys: {
      home: 'Home',
      end: 'End',
      space: '스페이스',
    },
  },
}
