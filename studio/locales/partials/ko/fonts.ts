export default {
  fonts: {
    unavailable: '{{fonts}} 글꼴을 불러올 수 없어 {{fallback}} 글꼴로 표시합니다.',
    missingFeature: '{{font}} 글꼴에는 {{tag}} 기능이 없습니다. 사용할 수 있는 기능: {{features}}',
  },
}
