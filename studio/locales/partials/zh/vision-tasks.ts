/**
 * Holds three Chinese task names, found under visionTasks.
 */
export default {
  visionTasks: {
    matte: '主体遮罩',
    depth: '深度图',
    fill: '移除对象',
  },
}
