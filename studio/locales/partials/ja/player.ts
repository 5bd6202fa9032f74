/**
 * Japanese labels for the player's output level, position, playback controls and duration.
 */
export default {
  player: {
    outputLevel: '出力レベル',
    position: '位置',
    controls: '再生コントロール',
    duration: 'デュレーション',
  },
}
