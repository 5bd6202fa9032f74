/**
 * Holds the Chinese texts for tracking, stabilising and reframing, plus history labels. Most names
 * are set into a sentence without a space, so with the name 人脸 the task reads 正在跟踪人脸.
 */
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
  clipChanged: '片段在此期间被更改、移除或锁定。请重试。',
  stopFollowing: '停止跟随',
  bakeFollow: '将跟随转换为关键帧',
  noScenes: '未找到场景切换',
  steady: {
    title: '防抖',
    start: '稳定画面',
    measuring: '正在分析镜头运动…',
    task: '正在稳定 {{name}}',
    strength: '强度',
    mode: { title: '镜头', smooth: '平滑运动', locked: '无运动' },
    crop: { title: '边缘', auto: '隐藏', none: '显示' },
    remove: '移除防抖',
    solved: '有图层按此片段的镜头放置，与未稳定的画面对应。',
  },
  reframe: {
    title: '按画布重新构图',
    center: '保持中间部分',
    faces: '让人脸保持在画面内',
    track: '让{{name}}保持在画面内',
    clicks: '点击时放大',
    task: '正在为{{name}}重新构图',
  },
  kinds: {
    point: '点',
    plane: '平面',
    object: '对象',
    face: '人脸',
    hand: '手',
  },
}

/**
 * Merges with the history tree of shader-editor.ts; the keys differ, so neither replaces a label
 * of the other.
 */
const history = { STABILIZE_CLIP: '稳定片段', REFRAME_CLIP: '重新构图片段', ZOOM_ON_CURSOR: '缩放到光标' }

/**
 * Both trees leave through the default export, as mergeModules reads nothing else.
 */
export default { tracking, history }
