/**
 * Japanese texts for cloning a voice from an uploaded or recorded sample, from the recording guide
 * through consent and naming to the wait and its errors. The 15-second minimum is written in both
 * guide.duration.text and trimHint, so the two must change together. The consent text wraps its
 * link words in a <terms> pair that has to survive editing. The gender keys Male and Female are
 * capitalised, and key lookup is case-sensitive.
 */
export default {
  voiceClone: {
    title: '声をクローン',
    guide: {
      duration: {
        label: '長さ:',
        text: '15 秒以上録音してください',
      },
      quality: {
        label: '品質:',
        text: 'はきはきと明瞭に話してください',
      },
      speaker: {
        label: '話者:',
        text: '話者は 1 人、雑音はできるだけ少なく',
      },
    },
    modes: {
      upload: 'アップロード',
      record: '録音',
    },
    pick: '声のサンプルをアップロードまたはドラッグ',
    pickTypes: '音声・動画: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: '声のサンプル',
      record: '録音したサンプル',
    },
    trimHint: '15 秒以上はっきり話している部分に切り詰めてください。',
    trimStart: 'サンプルの開始',
    trimEnd: 'サンプルの終了',
    remove: 'サンプルを削除',
    play: '音声を再生',
    pause: '音声を一時停止',
    scriptTitle: 'よい結果のために、次の文を声に出して読んでください:',
    script:
      '私の声をシステムが正確に捉えられるように、はっきりと一定の速さで話しています。このサンプルは声のクローン機能の仕組みを示すものです。',
    microphone: 'マイク',
    start: '録音を開始',
    stop: '録音を停止',
    startHint: 'マイクをクリックして開始',
    consent:
      'このコンテンツをアップロードするために必要な権利、ライセンス、同意をすべて得ていることを確認し、<terms>Quobrix の利用規約</terms>に同意します。',
    name: '名前',
    namePlaceholder: '例: 私の声のクローン',
    language: '元の言語',
    gender: '性別',
    genders: {
      Male: '男性',
      Female: '女性',
    },
    creating: '声のクローンを生成中...',
    creatingTime: '通常 30 秒ほどかかります',
    creatingHint: 'クローンした声は「クローンした声」フィルターに表示されます。',
    filter: 'クローンした声',
    cancel: 'キャンセル',
    continue: '続ける',
    clone: '声をクローン',
    errors: {
      unreadable: 'このファイルを読み取れませんでした。',
      microphone: 'マイクを開けませんでした。ブラウザで許可して、もう一度お試しください。',
    },
  },
}
