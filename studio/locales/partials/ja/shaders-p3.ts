/**
 * Japanese text for using shaders as transitions, including the notice for one whose shader cannot
 * be found.
 */
export const editor = {
  transitions: { category: { shaders: 'シェーダー' } },
  transitionPanel: { missingShader: 'このトランジションのシェーダーが見つかりません。' },
}

/**
 * Extends the starter and uses groups with transition wording; {{from}} and {{to}} name the two
 * sides of the cut.
 */
export const shaderEditor = {
  starter: {
    transitionName: 'マイトランジション',
    transitionDescription: '縁が光るノイズでディゾルブします。コードを編集して自分だけのものにしてください。',
  },
  uses: {
    transition: 'トランジション {{from}} → {{to}}',
    transitionElsewhere: '別のタイムラインのトランジション',
    forkTransition: 'このトランジション用にコピーを作成',
    emptyTransition: 'このシェーダーを使っているトランジションはまだありません。',
  },
}

export default { editor, shaderEditor }
