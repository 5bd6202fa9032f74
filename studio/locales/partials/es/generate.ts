/**
 * Words the AI generation panel and the actions that lead into it. Placeholders are filled when
 * the text is shown, so `make` with price "0,10 €" reads "Generar · 0,10 €". The privacy text
 * promises that nothing leaves the device before the button is pressed and quotes that button as
 * "Generar", so it must change together with the `generate` label.
 */
export const editor = {
  generate: {
    open: 'Generar con IA',
    modes: { image: 'Imagen', video: 'Video', audio: 'Audio', voice: 'Voz' },
    generate: 'Generar',
    make: 'Generar · {{price}}',
    retry: 'Reintentar',
    loadingModels: 'Cargando modelos…',
    switchedOff: 'Este modelo no está disponible por el momento.',
    privacy:
      'Tu indicación y los archivos adjuntos solo salen de este dispositivo cuando pulsas Generar. El resultado aparece en la línea de tiempo, en el cabezal, y en los Recursos de este proyecto.',
    ask: 'Genera esto con {{model}}: {{prompt}}',
    actions: {
      menu: 'Generar con IA',
      animate: 'Animar como video',
      edit: 'Editar con una indicación',
      removeBackground: 'Quitar el fondo',
      upscale: 'Aumentar la resolución con IA',
      animateFrame: 'Animar el fotograma del cabezal',
    },
  },
}

export default { editor }
