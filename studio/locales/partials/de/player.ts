export default {
  player: {
    outputLevel: 'Ausgangspegel',
    pause: 'Pause',
    play: 'Abspielen',
    position: 'Position',
    controls: 'Wiedergabe',
    duration: 'Dauer',
  },
}
