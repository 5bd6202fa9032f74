/**
 * Holds the German labels for the player's level, position, controls and duration.
 */
export default {
  player: {
    outputLevel: 'Ausgangspegel',
    position: 'Position',
    controls: 'Wiedergabe',
    duration: 'Dauer',
  },
}
