export default {
  hotkeys: {
    keys: {
      home: 'Home',
      end: 'End',
      space: '空格',
      enter: '回车',
    },
  },
}
