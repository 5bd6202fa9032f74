/**
 * Spanish texts for making presenter videos, applying animation presets and setting generated
 * motion. ask, askPicture and askAudio are whole requests in the user's voice, not labels: a
 * presenter "Ana", a voice "Leo" and a script "Hola" give "Haz que Ana presente este guion con la
 * voz Leo: Hola". askAudio takes no voice or script because the audio file supplies the speech.
 * The animatePresets messages each name a separate reason why an animation can't be applied, such
 * as a clip that is too short. The bake texts warn that the generated motion's options stop having
 * an effect once it becomes keyframes.
 */
export const editor = {
  create: {
    working: 'Trabajando…',
    failed: 'No ha funcionado. Inténtalo de nuevo.',
    askInstead: 'Pedírselo al asistente',
    avatar: {
      choose: 'Elegir un presentador',
      upload: 'Subir',
      uploadFailed: 'Ese archivo no se puede usar aquí.',
      script: 'Lo que dice el presentador',
      placeholder: 'Escribe lo que dice el presentador…',
      audioField: 'Lo que dice',
      pickAudio: 'Elige un archivo de audio en Recursos',
      noAudio: 'Aún no hay audio en Recursos',
      ask: 'Haz que {{presenter}} presente este guion con la voz {{voice}}: {{script}}',
      askPicture:
        'Crea un video de avatar en el que la imagen {{picture}} presente este guion con la voz {{voice}}: {{script}}',
      askAudio: 'Crea un video de avatar en el que {{presenter}} diga el archivo de audio {{audio}}',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Buscar animaciones',
    clearSearch: 'Borrar búsqueda',
    appliedToast: 'Se aplicó {{name}}',
    transitionBlocked: 'La transición del clip no deja espacio para esta animación.',
    noRoom: 'El clip es demasiado corto para esta animación.',
    groupStates: 'Este grupo se mueve por sus estados. Anima una de sus capas.',
    applyFailed: 'No se pudo aplicar la animación.',
    saveFailed: 'No se pudo guardar la animación',
    selectClipFirst: 'Selecciona primero un clip',
    incompatibleType: 'Esta animación se creó para otro tipo de clip: {{type}}.',
    incompatibleProperty: 'El clip no tiene una de las propiedades que mueve esta animación.',
  },
  animateStages: {
    presetParameters: 'Opciones',
    presetParametersHint: 'Cambian la animación seleccionada.',
  },
  motionGenerator: {
    duration: 'Duración',
    intensity: 'Intensidad',
    bakeConfirmTitle: '¿Convertir este movimiento en fotogramas clave?',
    bakeConfirmDescription:
      'Podrás editar cada fotograma clave, pero las opciones del movimiento generado dejarán de tener efecto.',
    bakeConfirmAction: 'Crear fotogramas clave',
  },
}

/**
 * color-panel.ts and editor-shell.ts also export an editor object, so the three have to be merged
 * in depth to keep all their entries.
 */
export default { editor }
