export default {
  player: {
    outputLevel: '出力レベル',
    pause: '一時停止',
    play: '再生',
    position: '位置',
    controls: '再生コントロール',
    duration: 'デュレーション',
  },
}
