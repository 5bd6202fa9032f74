/**
 * Japanese text for the assistant's video plan, from an empty state through outline choice, review
 * and approval to building. Word order differs from English, so building puts {{total}} before
 * {{ready}}: 2 of 5 done reads 5件中2件完了. In script.description, {{count}} is the number of scenes
 * and {{length}} the finished duration text. changeDraft ends in a colon because the user's own
 * wording follows it. Phase describes the whole plan, whereas state describes work that can be
 * queued, in progress, done or failed. Hyphenated keys such as 'built-in' and 'code-layer' are
 * lookup values and must not be translated.
 */
export default {
  planner: {
    planViewLabel: 'プラン',
    back: 'プランに戻る',
    unpriced: '{{count}}件は価格未定',
    approving: '承認しています…',
    card: {
      total: '合計 約{{count}}クレジット',
      totalOf: '合計 約{{count}}クレジット（残高{{balance}}）',
      building: '制作中 · {{total}}件中{{ready}}件完了',
      change: 'チャットで変更',
      changeDraft: 'プランを変更：',
      run: 'プランを実行',
    },
    tabsLabel: 'プランと編集',
    tabs: {
      plan: 'プラン',
      editor: 'エディター',
    },
    editor: {
      loading: 'エディターを読み込んでいます',
    },
    phase: {
      planning: '計画中',
      building: '制作中',
      built: '完成',
    },
    brief: {
      goal: '目的',
      audience: '対象',
      look: 'スタイル',
      voice: '声',
      music: '音楽',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: '自分の声',
      none: '声なし',
    },
    voice: {
      play: '{{name}}のサンプルを再生',
      stop: '{{name}}のサンプルを停止',
      failed: 'サンプルを再生できませんでした',
    },
    music: {
      'built-in': '内蔵の音楽',
      generated: '生成した音楽',
      library: 'アセットから',
      none: '音楽なし',
    },
    pacing: {
      calm: 'ゆったり',
      steady: '標準',
      brisk: 'テンポよく',
    },
    script: {
      description_one: '{{count}}シーン、{{length}}',
      description_other: '{{count}}シーン、{{length}}',
      target: '/ {{count}}秒',
      voice: '声',
      narration: 'シーン{{number}}のナレーション',
      noNarration: 'ナレーションなし',
      onScreen: '画面の文字',
      speed: '毎秒{{number}}語',
    },
    direction: {
      planVoice: 'プランどおり：{{name}}',
      pace: 'テンポ',
      paceOf: 'シーン{{number}}のテンポ',
      planPace: 'プランどおり：{{pace}}',
    },
    none: {
      title: 'プランはまだありません',
      text: 'アシスタントに動画を頼むと、プランがシーンごとにここに表示され、変更や承認ができます。',
    },
    visual: {
      footage: '映像素材',
      stock: 'ストック映像',
      generated: '生成',
      avatar: 'プレゼンター',
      'code-layer': 'グラフィック',
    },
    comment: {
      add: 'コメント',
      label: '選択した言葉へのコメント',
      placeholder: '何を変えますか？',
      refused:
        'このプランには未対応のコメントが{{count}}件あります。先にアシスタントにいくつか対応してもらってください。',
    },
    sources: {
      label: '出典',
    },
    wordings: {
      narration: '別の言い回し',
      onScreenText: '画面に出す別の言葉',
      beat: 'シーンの別の名前',
    },
    outlines: {
      title: '選べる構成案',
      take: '「{{title}}」を使う',
      use: 'この構成案を使う',
    },
    state: {
      making: '作成中',
      queued: '待機中',
      ready: '完了',
      failed: '失敗',
    },
    summary: {
      approve: '承認して制作',
      approveHint: 'エージェントがシーンごとに動画を制作します。あとからすべて変更できます。',
      connecting: 'エージェントに接続しています…',
      material: '素材',
      versions: 'バージョン',
      restore: 'バージョン{{version}}に戻す',
      current: '現在',
    },
    dock: {
      label: '提案',
      suggestions: {
        shorter: 'もっと短く',
        hook: '冒頭をもっと印象的に',
        simpler: 'もっとやさしい言葉で',
        faster: 'もっとテンポよく',
      },
    },
  },
}
