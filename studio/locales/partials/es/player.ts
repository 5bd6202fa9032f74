/**
 * Words the player's level, position, playback and duration labels.
 */
export default {
  player: {
    outputLevel: 'Nivel de salida',
    position: 'Posición',
    controls: 'Reproducción',
    duration: 'Duración',
  },
}
