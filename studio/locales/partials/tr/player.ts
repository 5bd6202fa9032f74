/**
 * Turkish labels for the player's output level, position, playback controls and duration.
 */
export default {
  player: {
    outputLevel: 'Çıkış düzeyi',
    position: 'Konum',
    controls: 'Oynatma',
    duration: 'Süre',
  },
}
