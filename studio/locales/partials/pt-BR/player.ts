export default {
  player: {
    outputLevel: 'Nível de saída',
    pause: 'Pausar',
    play: 'Reproduzir',
    position: 'Posição',
    controls: 'Reprodução',
    duration: 'Duração',
  },
}
