/**
 * Japanese label for naming a select option, followed by the text for checking and importing
 * shaders.
 */
export const shaderEditor = { field: { optionLabel: '{{value}}のラベル' } }

/**
 * refused counts problems found by the check, while error means the check passed but nothing
 * renders.
 */
export const shaderImport = {
  tile: 'シェーダーを読み込む…',
  status: {
    checking: '確認中…',
    ready: '使用可能',
    refused_one: '読み込めません：{{count}}件の問題',
    refused_other: '読み込めません：{{count}}件の問題',
    error: '確認は通りましたが、描画されません。',
  },
  imported: {
    claim: '{{site}}から読み込みました',
    body: 'ライセンス：{{license}}。',
    unknownLicense: '不明',
    again: 'もう一度読み込む…',
  },
  byAuthor: '作者：{{author}}。',
}

export default { shaderEditor, shaderImport }
