export default {
  player: {
    outputLevel: 'Niveau de sortie',
    pause: 'Pause',
    play: 'Lecture',
    position: 'Position',
    controls: 'Lecture',
    duration: 'Durée',
  },
}
