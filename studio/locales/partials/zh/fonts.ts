export default {
  fonts: {
    unavailable: '无法加载 {{fonts}}，已改用 {{fallback}} 显示。',
    missingFeature: '{{font}} 没有 {{tag}} 特性。可用特性：{{features}}。',
  },
}
