export const preview = {
  zoom: { auto: 'Ajuster', tooltip: 'Zoom : {{label}}', ariaLabel: 'Zoom de l’aperçu : {{label}}' },
  motionSketch: {
    start: 'Tracer un mouvement',
    hint: 'Faites glisser le calque pendant la lecture pour enregistrer sa trajectoire.',
  },
  graphicParts: { typeWords: 'Mots' },
  blocked: {
    trackLocked: 'La piste de ce calque est verrouillée',
    driven: 'Une expression ou une liaison déplace ce calque',
  },
  sourceEdit: { inserted: 'Montage par insertion effectué', overwritten: 'Montage par écrasement effectué' },
}

export const player = {
  pause: 'Pause',
  play: 'Lecture',
  position: 'Position',
  controls: 'Lecture',
  duration: 'Durée',
}

export default { preview, player }
