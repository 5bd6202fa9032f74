/**
 * Japanese words for general actions and states, such as cancel, retry and mixed.
 */
export default {
  common: {
    cancel: 'キャンセル',
    close: '閉じる',
    color: 'カラー',
    delete: '削除',
    mixed: '混在',
    more: 'その他',
    retry: '再試行',
    tryAgain: 'もう一度お試しください。',
    apply: '適用',
  },
}
