export const editor = {
  create: {
    working: '処理中…',
    failed: 'うまくいきませんでした。もう一度お試しください。',
    askInstead: 'アシスタントに頼む',
    avatar: {
      choose: 'プレゼンターを選択',
      upload: 'アップロード',
      uploadFailed: 'そのファイルはここでは使えませんでした。',
      script: 'プレゼンターが話す内容',
      placeholder: 'プレゼンターが話す内容を入力…',
      audioField: '話す音声',
      pickAudio: 'アセットからオーディオファイルを選択',
      noAudio: 'アセットにオーディオがまだありません',
      ask: '{{presenter}}がこの台本を{{voice}}の声で話す動画を作ってください：{{script}}',
      askPicture:
        '画像「{{picture}}」の人物がこの台本を{{voice}}の声で話すアバター動画を作ってください：{{script}}',
      askAudio: '{{presenter}}がオーディオファイル「{{audio}}」を話すアバター動画を作ってください',
    },
  },
  animatePresets: {
    searchPlaceholder: 'アニメーションを検索',
    clearSearch: '検索をクリア',
    appliedToast: '「{{name}}」を適用しました',
    transitionBlocked: 'クリップのトランジションがあるため、このアニメーションを入れる余地がありません。',
    noRoom: 'クリップが短すぎて、このアニメーションを入れられません。',
    groupStates:
      'このグループはステートで動きます。代わりにグループ内のレイヤーをアニメーションさせてください。',
    applyFailed: 'アニメーションを適用できませんでした。',
    saveFailed: 'アニメーションを保存できませんでした',
    selectClipFirst: '先にクリップを選択してください',
    incompatibleType: 'このアニメーションは別の種類のクリップ用です：{{type}}。',
    incompatibleProperty: 'このアニメーションが動かすプロパティが、クリップにありません。',
  },
  animateStages: {
    presetParameters: '設定',
    presetParametersHint: '選択したアニメーションに反映されます。',
  },
  motionGenerator: {
    duration: 'デュレーション',
    intensity: '強さ',
    bakeConfirmTitle: 'このモーションをキーフレームに変換しますか？',
    bakeConfirmDescription:
      'キーフレームをひとつずつ編集できるようになりますが、生成したモーションの設定は使えなくなります。',
    bakeConfirmAction: 'キーフレームに変換',
  },
}

export default { editor }
