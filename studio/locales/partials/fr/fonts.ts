/**
 * French message that names a font, the feature tag it lacks and the features it has.
 */
export default {
  fonts: {
    missingFeature: '{{font}} ne possède pas la fonction {{tag}}. Fonctions disponibles : {{features}}.',
  },
}
