export const preview = {
  zoom: { auto: 'Ajustar', tooltip: 'Zoom: {{label}}', ariaLabel: 'Zoom da visualização: {{label}}' },
  motionSketch: {
    start: 'Esboçar movimento',
    hint: 'Arraste a camada durante a reprodução para gravar o caminho dela.',
  },
  graphicParts: { typeWords: 'Palavras' },
  blocked: {
    trackLocked: 'A faixa desta camada está bloqueada',
    driven: 'Uma expressão ou um vínculo move esta camada',
  },
  source: {
    label: 'Monitor de origem',
    open: 'Abrir no monitor de origem',
    range: 'Duração marcada',
    insert: 'Inserir no indicador de reprodução',
    overwrite: 'Sobrescrever no indicador de reprodução',
  },
  sourceEdit: { inserted: 'Clipe inserido', overwritten: 'Clipe sobrescrito' },
}

export const player = {
  pause: 'Pausar',
  play: 'Reproduzir',
  position: 'Posição',
  controls: 'Reprodução',
  duration: 'Duração',
}

export default { preview, player }
