/**
 * Adds Japanese text for shader compile status and control fields, and for undo steps that reach
 * across timelines. The uses group also exists in the main shader editor strings, so partials have
 * to be combined key by key at depth; replacing whole groups would lose text.
 */
export const shaderEditor = {
  newShader: '新規シェーダー',
  editShader: 'シェーダーを編集',
  library: { duplicate: 'このプロジェクトにコピー' },
  field: {
    name: 'コード内の名前',
    label: 'ラベル',
    labelPlaceholder: 'コードと同じ',
    description: '説明',
    options: '選択肢',
  },
  issues: '問題',
  status: {
    compiling: 'コンパイル中…',
    errors_one: '{{count}}件のエラー',
    errors_other: '{{count}}件のエラー',
    quarantined: '停止しました：グラフィックカードの動作を妨げていました',
    off: 'オフ',
    tooSlow: '遅すぎます：1フレームあたり約{{ms}}ミリ秒',
    heavy: '重い処理です：1フレームあたり約{{ms}}ミリ秒',
    ready: '使用可能',
  },
  uses: { inComposition: '別のタイムライン' },
}

/**
 * The Refused pair means nothing happened and the user must first undo in {{timeline}}; the Over
 * pair means the step went through and took the other timeline's later change with it. The last
 * two names fill {{timeline}} when it is the main one or has been deleted.
 */
export const timelineHistory = {
  undoRefused:
    '取り消しはここまでです。この操作のあとに{{timeline}}で加えた変更が、このタイムラインにも反映されています。先に{{timeline}}でその変更を取り消してください。',
  redoRefused:
    'やり直しはここまでです。この操作を取り消したあとに{{timeline}}で加えた変更が、このタイムラインにも反映されています。先に{{timeline}}でその変更を取り消してください。',
  undoOver:
    '取り消しました。そのあとに{{timeline}}で加えた変更は、あちらでは取り消せなくなったため、ここで一緒に取り消しました。',
  redoOver:
    'やり直しました。この操作を取り消したあとに{{timeline}}で加えた変更は、あちらでは取り消せなくなり、この操作に置き換わりました。',
  mainTimeline: 'メインタイムライン',
  anotherTimeline: '削除されたタイムライン',
}

export default { shaderEditor, timelineHistory }
