/**
 * Labels for the player's level meter, position and playback controls.
 */
export default {
  player: {
    outputLevel: 'Output level',
    position: 'Position',
    controls: 'Playback',
    duration: 'Duration',
  },
}
