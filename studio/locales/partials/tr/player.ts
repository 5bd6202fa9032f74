export default {
  player: {
    outputLevel: 'Çıkış düzeyi',
    pause: 'Duraklat',
    play: 'Oynat',
    position: 'Konum',
    controls: 'Oynatma',
    duration: 'Süre',
  },
}
