export default {
  fonts: {
    unavailable: '{{fonts}} could not be loaded. {{fallback}} is shown instead.',
    missingFeature: '{{font}} has no {{tag}} feature. Its features: {{features}}.',
  },
}
