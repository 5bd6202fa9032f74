/**
 * Japanese text for the preview area and the tools drawn over it, such as masks, paths, motion
 * sketching and the source monitor. Several messages explain why an action is refused and what to
 * do instead. An animated path still lets points move but not be added or removed, which is
 * topology; frame covers a playhead where no keyframe can be set. The compass keys in effectWindow
 * stand for window edges, so east is the right edge. Insert and overwrite are distinct edits and
 * need distinct words in both source and sourceEdit.
 */
export default {
  preview: {
    behind: '映像を読み込んでいます',
    zoom: {
      auto: '全体表示',
      tooltip: 'ズーム：{{label}}',
      ariaLabel: 'プレビューのズーム：{{label}}',
    },
    liquify: {
      brush: 'ゆがみブラシ',
      full: 'このエフェクトにはこれ以上ストロークを追加できません。続けるには Liquify をもう1つ追加してください。',
    },
    meshWarp: {
      point: '{{row}}行{{column}}列',
    },
    motionSketch: {
      separated: 'XとYに個別のキーフレームがあります。軌跡を記録するには消去してください。',
      tooShort: '何も記録されませんでした。再生中にドラッグし続けてください。',
      start: 'モーションスケッチ',
      hint: '再生中にレイヤーをドラッグすると、その軌跡が記録されます。',
    },
    graphicParts: {
      typeWords: '文字',
      leave: 'パーツの編集を終了',
    },
    captions: {
      safeTop: 'セーフ上端',
      safeBottom: 'セーフ下端',
      applyToProject: 'プロジェクト全体に配置を適用',
      applyToProjectLabel: '字幕の配置をプロジェクト全体に適用',
    },
    motionPath: {
      key: 'フレーム{{frame}}の位置',
      tangent: 'フレーム{{frame}}のカーブ',
    },
    path: {
      edit: 'パスのポイント',
      draw: 'シェイプを描く',
      drawHint: 'クリックしてポイントを打ちます。最初のポイントをクリックするとシェイプが閉じます。',
      topology: 'パスがアニメーションしているため、ポイントは移動できますが、追加や削除はできません。',
      frame:
        'パスがアニメーションしているため、ここにはキーフレームを設定できません。再生ヘッドをクリップ内のトランジション以外の位置に移動してください。',
    },
    pointOfInterest: '目標点',
    puppet: {
      addPin: 'ピンを追加',
      pin: 'ピン{{number}}',
    },
    effectWindow: {
      center: 'ウィンドウの中心',
      rotation: 'ウィンドウを回転',
      east: '右端',
      west: '左端',
      north: '上端',
      south: '下端',
    },
    trim: {
      in: 'イン',
      out: 'アウト',
    },
    blocked: {
      trackLocked: 'このレイヤーのトラックはロックされています',
      driven: 'エクスプレッションまたはリンクがこのレイヤーを動かしています',
    },
    source: {
      label: 'ソースモニター',
      open: 'ソースモニターで開く',
      range: 'マークした長さ',
      insert: '再生ヘッドの位置にインサート',
      overwrite: '再生ヘッドの位置に上書き',
    },
    sourceEdit: {
      inserted: 'インサート編集を適用しました',
      overwritten: '上書き編集を適用しました',
    },
    scopes: {
      title: 'スコープ',
      close: 'スコープを閉じる',
    },
  },
}
