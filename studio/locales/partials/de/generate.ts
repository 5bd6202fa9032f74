/**
 * Holds the German texts for generating media with AI, from the mode names to the actions offered
 * on existing material. The privacy text quotes the button as „Erzeugen“, so it has to change
 * together with generate.generate and generate.make. With price 4 Credits, make reads "Erzeugen ·
 * 4 Credits".
 */
export const editor = {
  generate: {
    open: 'Mit KI erzeugen',
    modes: { image: 'Bild', video: 'Video', audio: 'Audio', voice: 'Stimme' },
    generate: 'Erzeugen',
    make: 'Erzeugen · {{price}}',
    retry: 'Erneut versuchen',
    loadingModels: 'Modelle werden geladen …',
    switchedOff: 'Dieses Modell ist vorübergehend nicht verfügbar.',
    privacy:
      'Dein Prompt und die Anhänge verlassen dieses Gerät erst, wenn du auf „Erzeugen“ klickst. Das Ergebnis landet am Abspielkopf auf der Timeline und bei den Medien dieses Projekts.',
    ask: 'Erzeuge das mit {{model}}: {{prompt}}',
    actions: {
      menu: 'Mit KI erzeugen',
      animate: 'Zu einem Video animieren',
      edit: 'Mit einem Prompt bearbeiten',
      removeBackground: 'Hintergrund entfernen',
      upscale: 'Mit KI hochskalieren',
      animateFrame: 'Das Bild am Abspielkopf animieren',
    },
  },
}

export default { editor }
