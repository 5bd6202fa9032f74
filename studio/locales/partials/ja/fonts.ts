/**
 * Japanese notice for a font lacking a feature; {{features}} lists those it does have.
 */
export default {
  fonts: {
    missingFeature: '{{font}}には{{tag}}機能がありません。使える機能: {{features}}',
  },
}
