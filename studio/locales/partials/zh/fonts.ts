/**
 * Simplified Chinese message for a font feature the font lacks.
 */
export default {
  fonts: {
    missingFeature: '{{font}} 没有 {{tag}} 特性。可用特性：{{features}}。',
  },
}
