/**
 * Simplified Chinese labels for playback controls and output level.
 */
export default {
  player: {
    outputLevel: '输出电平',
    position: '位置',
    controls: '播放控制',
    duration: '时长',
  },
}
