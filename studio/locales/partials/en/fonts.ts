/**
 * Tells the user that a font lacks an OpenType feature and lists the ones it has, with
 * `{{features}}` arriving as one ready-joined string.
 */
export default {
  fonts: {
    missingFeature: '{{font}} has no {{tag}} feature. Its features: {{features}}.',
  },
}
