/**
 * Japanese text for finding scenes by word, meaning, image or colour. The keys of signals and
 * hints match one for one, so a new signal needs both a short label and an explanation. The
 * <strong> pair in reanalyzing is markup and must survive edits. noCaptionsPrefix and
 * noCaptionsSuffix are two halves of one sentence around an inserted action name, so neither reads
 * correctly alone.
 */
export default {
  sceneBrowser: {
    open: 'シーンを検索',
    close: 'アセットに戻る',
    results: 'シーン',
    swatch: 'この色のシーン',
    mode: {
      label: '検索方法',
      keyword: '単語',
      semantic: '意味',
    },
    signals: {
      keyword: '単語',
      text: '意味',
      visual: '画像',
      palette: '色',
      top: '最適',
    },
    hints: {
      keyword: '説明にこの単語があります',
      text: '説明の意味が近いです',
      visual: '画像がよく似ています',
      palette: '画像にこの色があります',
      top: '最もよく一致しています',
    },
    banners: {
      downloadingSemanticModel: '検索モデルをダウンロードしています…',
      indexingCaptions: 'キャプションのインデックスを作成中 · {{current}}/{{total}}',
      reanalyzing: '<strong>{{label}}</strong>を再解析しています…',
    },
    counts: {
      clip_one: '{{count}}個のクリップ',
      clip_other: '{{count}}個のクリップ',
    },
    scope: {
      scopedTo: '「{{name}}」内を検索',
      scopedToAll: 'すべてのメディアを検索',
      allMedia: 'すべてのメディア',
    },
    view: {
      list: 'リスト',
      grid: 'グリッド',
    },
    empty: {
      noMatchesTitle: '一致するシーンがありません',
      noMatchesPrefix: '別の言葉で試すか、検索範囲を変えてください：',
      noCaptionsTitle: '検索できるシーンがまだありません',
      noCaptionsPrefix: 'クリップで',
      noCaptionsSuffix: 'を選ぶと、映っている内容の説明が作成されます。',
    },
    analyze: {
      title: 'AIで内容を説明',
    },
  },
}
