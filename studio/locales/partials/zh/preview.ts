/**
 * Simplified Chinese text for tools that work directly on the preview picture: zoom, brushes,
 * motion paths, pins, trimming and the source monitor. Many entries are hints explaining why an
 * action is refused. An animated path lets its points move but not be added or removed, and a
 * motion sketch needs X and Y keyframes cleared first. In source, insert and overwrite are
 * separate edits, each with its own confirmation under sourceEdit. Numbers go inside the phrase,
 * so row 2 and column 3 give “第 2 行第 3 列”.
 */
export default {
  preview: {
    behind: '正在加载画面',
    zoom: {
      auto: '适合',
      tooltip: '缩放：{{label}}',
      ariaLabel: '预览缩放：{{label}}',
    },
    liquify: {
      brush: '液化画笔',
      full: '此效果无法再容纳更多笔触。请再添加一个 Liquify 以继续绘制。',
    },
    meshWarp: {
      point: '第 {{row}} 行第 {{column}} 列',
    },
    motionSketch: {
      separated: 'X 和 Y 各有关键帧。请先清除它们再录制路径。',
      tooShort: '未录制任何内容。请在播放时持续拖动。',
      start: '动态草图',
      hint: '播放时拖动图层，即可录制其路径。',
    },
    graphicParts: {
      typeWords: '文字',
      leave: '退出部件编辑',
    },
    captions: {
      safeTop: '安全区上边',
      safeBottom: '安全区下边',
      applyToProject: '将位置应用到整个项目',
      applyToProjectLabel: '将字幕位置应用到整个项目',
    },
    motionPath: {
      key: '第 {{frame}} 帧的位置',
      tangent: '第 {{frame}} 帧的曲线',
    },
    path: {
      edit: '路径的点',
      draw: '绘制形状',
      drawHint: '单击以设置点。单击第一个点可闭合形状。',
      topology: '路径已设置动画，其中的点可以移动，但不能添加或删除。',
      frame: '路径已设置动画，此处不能添加关键帧。请将播放头移到片段内、转场以外的位置。',
    },
    pointOfInterest: '目标点',
    puppet: {
      addPin: '添加操控点',
      pin: '操控点 {{number}}',
    },
    effectWindow: {
      center: '窗口中心',
      rotation: '旋转窗口',
      east: '右边缘',
      west: '左边缘',
      north: '上边缘',
      south: '下边缘',
    },
    trim: {
      in: '入点',
      out: '出点',
    },
    blocked: {
      trackLocked: '此图层的轨道已锁定',
      driven: '此图层由表达式或链接驱动',
    },
    source: {
      label: '源监视器',
      open: '在源监视器中打开',
      range: '标记的时长',
      insert: '在播放头处插入',
      overwrite: '在播放头处覆盖',
    },
    sourceEdit: {
      inserted: '已插入片段',
      overwritten: '已覆盖片段',
    },
    scopes: {
      title: '示波器',
      close: '关闭示波器',
    },
  },
}
