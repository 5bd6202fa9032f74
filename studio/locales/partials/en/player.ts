export default {
  player: {
    outputLevel: 'Output level',
    pause: 'Pause',
    play: 'Play',
    position: 'Position',
    controls: 'Playback',
    duration: 'Duration',
  },
}
