/**
 * Korean message for a font lacking a requested feature; it lists the available ones.
 */
export default {
  fonts: {
    missingFeature: '{{font}} 글꼴에는 {{tag}} 기능이 없습니다. 사용할 수 있는 기능: {{features}}',
  },
}
