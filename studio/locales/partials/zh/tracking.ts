const tracking = {
  title: '跟踪运动',
  point: '一个点…',
  object: '一个对象…',
  cutOut: '抠出的部分',
  remove: '移除{{name}}',
  drawBox: '拖出方框圈住要跟踪的内容',
  task: '正在跟踪{{name}}',
  done: '{{name}}已完成跟踪',
  doneHint: '打开标题或其他图层的菜单，即可让它跟随。',
  clipGone: '片段在跟踪期间被移除或锁定。',
  stopFollowing: '停止跟随',
  bakeFollow: '将跟随转换为关键帧',
  kinds: {
    point: '点',
    plane: '平面',
    object: '对象',
    face: '人脸',
    hand: '手',
  },
}

export default { tracking }
