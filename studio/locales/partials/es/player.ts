export default {
  player: {
    outputLevel: 'Nivel de salida',
    pause: 'Pausar',
    play: 'Reproducir',
    position: 'Posición',
    controls: 'Reproducción',
    duration: 'Duración',
  },
}
