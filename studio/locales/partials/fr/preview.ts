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
  source: {
    label: 'Moniteur source',
    open: 'Ouvrir dans le moniteur source',
    range: 'Durée marquée',
    insert: 'Insérer à la tête de lecture',
    overwrite: 'Écraser à la tête de lecture',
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
