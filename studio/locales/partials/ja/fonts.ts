export default {
  fonts: {
    unavailable: '{{fonts}}を読み込めませんでした。代わりに{{fallback}}で表示しています。',
    missingFeature: '{{font}}には{{tag}}機能がありません。使える機能: {{features}}',
  },
}
