export const preview = {
  zoom: { auto: '适合', tooltip: '缩放：{{label}}', ariaLabel: '预览缩放：{{label}}' },
  motionSketch: { start: '动态草图', hint: '播放时拖动图层，即可录制其路径。' },
  graphicParts: { typeWords: '文字' },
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
  sourceEdit: { inserted: '已插入片段', overwritten: '已覆盖片段' },
}

export const player = {
  pause: '暂停',
  play: '播放',
  position: '位置',
  controls: '播放控制',
  duration: '时长',
}

export default { preview, player }
