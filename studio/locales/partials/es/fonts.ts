/**
 * Tells the user which font feature is missing and which ones exist; the three placeholder names
 * are matched at runtime and must stay untranslated.
 */
export default {
  fonts: {
    missingFeature: '{{font}} no tiene la función {{tag}}. Funciones disponibles: {{features}}.',
  },
}
