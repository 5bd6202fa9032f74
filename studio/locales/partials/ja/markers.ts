/**
 * Japanese text for timeline markers, their notes and the triggers that start something at a
 * marker. Both triggerCount forms read the same because Japanese has a single plural category; a
 * count of 3 gives トリガー3個 either way. The tier labels are ranks, first to third, so accent there
 * means third place, whereas accent under kind means playing a sound.
 */
export const timeline = {
  markers: {
    title: 'マーカー',
    add: 'マーカーを追加',
    addOnClip: 'クリップにマーカーを追加',
    previous: '前のマーカー',
    next: '次のマーカー',
    edit: 'マーカーを編集',
    empty: 'マーカーはまだありません。追加すると、場面にメモを付けたり、そこで何かを開始したりできます。',
    onClip: 'クリップ上',
    noClip: 'このマーカーの下にクリップがありません',
    triggerCount_one: 'トリガー{{count}}個',
    triggerCount_other: 'トリガー{{count}}個',
    note: 'メモ',
    notePlaceholder: 'ここで何が起こりますか？',
    length: '長さ',
    seconds: '秒',
    triggers: 'トリガー',
    noTriggers: 'ここで開始するものはまだありません。トリガーはマーカーと一緒に動きます。',
    addTrigger: 'トリガーを追加',
    removeTrigger: 'トリガーを削除',
    does: '動作',
    layer: 'レイヤー',
    noLayers: 'これに使えるレイヤーがありません',
    missingLayer: 'レイヤーは削除されました',
    scale: 'スケール',
    sceneTime: 'シーン内の時間',
    beatName: 'ビート',
    beatPlaceholder: 'シーンのタイムラインのラベル、または任意の名前',
    tierLabel: '強調',
    tier: { primary: '第1', secondary: '第2', accent: '第3' },
    kind: {
      beat: 'シーンのビートを開始',
      zoom: 'ズームイン',
      emphasis: '言葉を強調',
      cut: 'カットを保持',
      accent: '音を鳴らす',
    },
  },
}

/**
 * Shortcut names, nested along the path where the project settings look up hotkey items.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: {
        addClipMarker: '再生ヘッドの位置でクリップにマーカーを追加',
        removeMarker: 'マーカーを削除',
      },
    },
  },
}

/**
 * Adds markers from analysed music, on bars or on beats.
 */
export const editor = {
  audioAnalysis: { markBars: '小節にマーカーを付ける', markBeats: '拍にマーカーを付ける' },
}

export default { timeline, projects, editor }
