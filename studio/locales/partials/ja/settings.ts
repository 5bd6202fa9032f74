/**
 * Japanese text for media maintenance and its results. {{action}} receives the name of the task
 * that ran. With 5 items, 3 done and 2 failed, partialOutcome ends 5件中3件完了。失敗：2件. In
 * couldntProcessItems, {{detail}} follows the text directly, so it has to bring its own
 * punctuation and may be left empty.
 */
export default {
  settings: {
    maintenance: {
      title: 'メディアの手入れ',
      clearCaches: 'キャッシュを消去',
      clearProxies: 'プロキシを削除',
      regenerateThumbnails: 'サムネールを作り直す',
      success: '{{action}}：完了',
      partial: '{{action}}：一部完了',
      failure: '{{action}}：失敗',
    },
    feedback: {
      filesMissing: '次のメディアのファイルが見つかりません：{{names}}',
      noMediaNeededUpdating: '更新が必要なメディアはありませんでした。',
      completedForItems_one: '{{action}}：{{count}}件完了。',
      completedForItems_other: '{{action}}：{{count}}件完了。',
      couldntProcessItems_one: '{{action}}：{{count}}件失敗{{detail}}',
      couldntProcessItems_other: '{{action}}：{{count}}件失敗{{detail}}',
      partialOutcome: '{{action}}：{{total}}件中{{succeeded}}件完了。失敗：{{failed}}件',
    },
    toasts: {
      itemsUpdated_one: '{{count}}件を更新しました',
      itemsUpdated_other: '{{count}}件を更新しました',
      itemsUpdatedFailed_one: '{{count}}件を更新しました。失敗：{{failed}}件',
      itemsUpdatedFailed_other: '{{count}}件を更新しました。失敗：{{failed}}件',
    },
  },
}
