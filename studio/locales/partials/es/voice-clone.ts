/**
 * Spanish wording for cloning a voice, from picking or recording a sample, through trimming and
 * consent, to the wait for the result. The upload and record keys appear in both modes and
 * samples, so one mode value can select both texts. The 15 second minimum is stated in
 * guide.duration and again in trimHint, and the two must agree. In consent, the <terms> tags mark
 * the words that become a link and have to survive translation in pairs. Male and Female keep
 * their capitals because key lookup is case-sensitive. The name quoted in creatingHint has to
 * equal the filter label, or users will look for a filter that isn't there.
 */
export default {
  voiceClone: {
    title: 'Clonar una voz',
    guide: {
      duration: {
        label: 'Duración:',
        text: 'Graba al menos 15 segundos',
      },
      quality: {
        label: 'Calidad:',
        text: 'Habla con energía y claridad',
      },
      speaker: {
        label: 'Hablante:',
        text: 'Un solo hablante y el mínimo ruido de fondo',
      },
    },
    modes: {
      upload: 'Subir',
      record: 'Grabar',
    },
    pick: 'Sube o arrastra una muestra de voz',
    pickTypes: 'Audio/vídeo: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Muestra de voz',
      record: 'Muestra grabada',
    },
    trimHint: 'Recorta a una parte con al menos 15 segundos de voz clara.',
    trimStart: 'Inicio de la muestra',
    trimEnd: 'Final de la muestra',
    remove: 'Quitar la muestra',
    play: 'Reproducir audio',
    pause: 'Pausar audio',
    scriptTitle: 'Lee esto en voz alta para obtener el mejor resultado:',
    script:
      'Hablo con claridad y a un ritmo constante para que el sistema capte mi voz con precisión. Esta muestra enseña cómo funciona la clonación de voz.',
    microphone: 'Micrófono',
    start: 'Empezar a grabar',
    stop: 'Detener la grabación',
    startHint: 'haz clic en el micrófono para empezar',
    consent:
      'Confirmo que tengo todos los derechos, licencias y consentimientos necesarios para subir este contenido y acepto los <terms>Términos y condiciones de Quobrix</terms>.',
    name: 'Nombre',
    namePlaceholder: 'p. ej. Mi voz clonada',
    language: 'Idioma original',
    gender: 'Género',
    genders: {
      Male: 'Masculino',
      Female: 'Femenino',
    },
    creating: 'Generando el clon de voz...',
    creatingTime: 'Suele tardar unos 30 segundos',
    creatingHint: 'Tu voz clonada aparecerá con el filtro Voz clonada.',
    filter: 'Voz clonada',
    cancel: 'Cancelar',
    continue: 'Continuar',
    clone: 'Clonar voz',
    errors: {
      unreadable: 'No se pudo leer este archivo.',
      microphone: 'No se pudo abrir el micrófono. Permítelo en el navegador e inténtalo de nuevo.',
    },
  },
}
