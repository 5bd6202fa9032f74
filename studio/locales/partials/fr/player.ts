/**
 * French labels for the player's output level, position, playback controls and duration.
 */
export default {
  player: {
    outputLevel: 'Niveau de sortie',
    position: 'Position',
    controls: 'Lecture',
    duration: 'Durée',
  },
}
