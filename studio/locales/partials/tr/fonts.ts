/**
 * Turkish message for a font that lacks a feature tag; it names the font, the tag and the features
 * the font does have.
 */
export default {
  fonts: {
    missingFeature: '{{font}} yazı tipinde {{tag}} özelliği yok. Bulunan özellikler: {{features}}.',
  },
}
