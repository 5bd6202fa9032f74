/**
 * Gives the German message naming the feature a font lacks and the ones it has.
 */
export default {
  fonts: {
    missingFeature: '{{font}} hat die Funktion {{tag}} nicht. Vorhanden sind: {{features}}.',
  },
}
