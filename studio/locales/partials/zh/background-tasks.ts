/**
 * Simplified Chinese text for the background task list. In landsHere the label comes first: “视频”
 * gives “视频完成后会放在这里”.
 */
export const backgroundTasks = {
  title: '后台任务',
  running: '进行中',
  ready: '已完成',
  elsewhere: '已在其他项目中完成',
  failed: '失败',
  cancelled: '已取消',
  show: '查看',
  retry: '重试',
  cancel: '取消',
  dismiss: '移除',
  note: '关闭编辑器后，任务仍会继续运行。下次打开时，结果会自动添加到“素材”。',
  landsHere: '{{label}}完成后会放在这里',
  timelineClosed: '请打开对应的时间线以放置它。',
}

export default { backgroundTasks }
