/**
 * Short labels for the player's output level, position, playback controls and duration.
 */
export default {
  player: {
    outputLevel: 'Nível de saída',
    position: 'Posição',
    controls: 'Reprodução',
    duration: 'Duração',
  },
}
