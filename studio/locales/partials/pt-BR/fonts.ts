/**
 * Message for a font that lacks a requested feature, listing the features it does have.
 */
export default {
  fonts: {
    missingFeature: '{{font}} não tem o recurso {{tag}}. Recursos disponíveis: {{features}}.',
  },
}
