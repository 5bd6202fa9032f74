/**
 * Japanese text for generating media with AI, from choosing a mode and model to the priced button
 * and the actions offered on existing media. The privacy note quotes the word on the generate
 * label, so rewording one means rewording the other.
 */
export const editor = {
  generate: {
    open: 'AIで生成',
    modes: { image: '画像', video: 'ビデオ', audio: 'オーディオ', voice: '声' },
    generate: '生成',
    make: '生成 · {{price}}',
    retry: '再試行',
    loadingModels: 'モデルを読み込んでいます…',
    switchedOff: 'このモデルは一時的に利用できません。',
    privacy:
      'プロンプトと添付ファイルは、「生成」を押したときにだけこのデバイスから送信されます。結果はタイムラインの再生ヘッドの位置と、このプロジェクトのアセットに追加されます。',
    ask: '{{model}}でこれを生成してください：{{prompt}}',
    actions: {
      menu: 'AIで生成',
      animate: '画像からビデオを作成',
      edit: 'プロンプトで編集',
      removeBackground: '背景を削除',
      upscale: 'AIで高解像度化',
      animateFrame: '再生ヘッド位置のフレームからビデオを作成',
    },
  },
}

export default { editor }
