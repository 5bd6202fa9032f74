/**
 * Supplies Japanese text for the creation tools: voices, presenter videos, animation presets and
 * generated motion. Most entries are labels or messages, but the three ask texts are whole
 * requests written in the user's voice. They take different values: ask needs presenter, voice and
 * script, askPicture swaps the presenter for a picture, and askAudio takes presenter and audio
 * with no voice. Leaving one out breaks the request. The terms tags in consent mark the linked
 * words and must stay paired. Among the preset errors, transitionBlocked and noRoom differ by
 * cause, a transition taking the space or a clip that is too short. The bake texts warn that the
 * motion's settings are lost in exchange for editable keyframes.
 */
export const editor = {
  create: {
    working: '処理中…',
    failed: 'うまくいきませんでした。もう一度お試しください。',
    askInstead: 'アシスタントに頼む',
    voices: {
      search: '音声を検索',
      own: '自分の音声',
      all: 'すべての音声',
      loading: '音声を読み込み中…',
      none: '一致する音声がありません',
    },
    avatar: {
      title: 'プレゼンター動画',
      faces: {
        presenter: 'プレゼンター',
        picture: '画像',
      },
      speech: {
        script: '台本',
        audio: 'オーディオファイル',
      },
      pickPicture: 'アセットから画像を選択',
      noPicture: 'アセットに画像がまだありません',
      quality: '画質',
      loadFailed: '生成した動画を読み込めませんでした。',
      actorsFailed: 'プレゼンターを読み込めませんでした。',
      loadingActors: 'プレゼンターを読み込み中…',
      newPresenter: '新しいプレゼンター',
      tips: {
        best: {
          title: 'きれいに仕上げるには',
          front: 'カメラを正面から見て、目を開ける',
          light: '顔全体に均一な光',
          sharp: '頭から肩まで写った鮮明な写真',
        },
        avoid: {
          title: '避けるもの',
          covered: 'サングラス、マスク、顔にかかる手',
          group: '複数の人物',
          filters: 'フィルターや強い加工',
        },
      },
      addPhoto: '写真をここにドロップするか選択',
      discardPhoto: '写真を破棄',
      consent:
        'このコンテンツをアップロードするために必要なすべての権利、ライセンス、同意を得ていることを確認し、<terms>Quobrix利用規約</terms>に同意します。Quobrixのサービスとその出力を、この規約に反する方法で使用しません。',
      back: '戻る',
      continue: '続ける',
      name: '名前',
      namePlaceholder: '例：マイプレゼンター',
      gender: '性別',
      genders: {
        female: '女性',
        male: '男性',
      },
      create: '作成',
      creating: 'プレゼンターを作成中…',
      creatingHint: '通常は数秒で完了します',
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
    presetParametersHint: '次に適用するアニメーションに使われます。',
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
