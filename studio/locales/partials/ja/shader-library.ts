/**
 * Japanese text for the shader library; {{category}} in section takes one of the translated
 * category names, giving for example シェーダーライブラリ · ブラー.
 */
export default {
  shaderLibrary: {
    section: 'シェーダーライブラリ · {{category}}',
    categories: {
      textures: 'テクスチャ',
      shapes: 'シェイプ',
      shape_effects: 'シェイプエフェクト',
      adjustments: '色調補正',
      blurs: 'ブラー',
      stylize: 'スタイライズ',
      distortions: 'ディストーション',
      transitions: 'トランジション',
    },
    credit: 'Quobrixシェーダーライブラリ（MIT）より。',
    loadFailed: 'シェーダーライブラリを読み込めませんでした。',
    retry: '再試行',
  },
}
