/**
 * Words the Japanese list of background jobs. Its note promises that work goes on after the editor
 * closes, and landsHere puts the job's label at the start.
 */
export const backgroundTasks = {
  title: 'バックグラウンド処理',
  running: '処理中',
  ready: '完了',
  elsewhere: '別のプロジェクトで完了',
  failed: '失敗',
  cancelled: 'キャンセル済み',
  show: '表示',
  retry: '再試行',
  cancel: 'キャンセル',
  dismiss: '閉じる',
  note: 'エディターを閉じても処理は続きます。結果は次に開いたときにアセットに追加されます。',
  landsHere: '{{label}}は完了するとここに配置されます',
  timelineClosed: '配置するには、そのタイムラインを開いてください。',
}

export default { backgroundTasks }
