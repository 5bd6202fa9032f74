export const preview = {
  zoom: { auto: 'Ajustar', tooltip: 'Zoom: {{label}}', ariaLabel: 'Zoom de la vista previa: {{label}}' },
  motionSketch: {
    start: 'Trazar movimiento',
    hint: 'Arrastra la capa durante la reproducción para grabar su trayectoria.',
  },
  graphicParts: { typeWords: 'Palabras' },
  blocked: {
    trackLocked: 'La pista de esta capa está bloqueada',
    driven: 'Una expresión o un vínculo mueve esta capa',
  },
  source: {
    label: 'Monitor de origen',
    open: 'Abrir en el monitor de origen',
    range: 'Duración marcada',
    insert: 'Insertar en el cabezal',
    overwrite: 'Sobrescribir en el cabezal',
  },
  sourceEdit: { inserted: 'Clip insertado', overwritten: 'Clip sobrescrito' },
}

export const player = {
  pause: 'Pausar',
  play: 'Reproducir',
  position: 'Posición',
  controls: 'Reproducción',
  duration: 'Duración',
}

export default { preview, player }
