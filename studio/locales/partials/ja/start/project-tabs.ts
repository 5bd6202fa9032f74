/**
 * Japanese text for project tabs and for leaving an open project. The leave prompt has separate
 * titles and buttons for changing project and changing sequence, while the assistant variant warns
 * that leaving stops the current request but keeps the conversation.
 */
export default {
  projectTabs: {
    label: '開いているプロジェクト',
    home: 'ホーム',
    newProject: '新規プロジェクト',
    rename: 'プロジェクト名を変更',
    closeTab: 'タブを閉じる',
    closeOthers: 'ほかのタブを閉じる',
    closeRight: '右側のタブを閉じる',
    reopen: '閉じたタブを開く',
    openFailed: 'このプロジェクトを開けませんでした',
    saveFailed: '「{{name}}」を保存できませんでした',
    leave: {
      title: 'このプロジェクトから移動しますか？',
      sequenceTitle: 'シーケンスを切り替えますか？',
      saved: 'どちらの場合も編集内容は保存されます。',
      stay: 'ここに残る',
      confirm: '移動する',
      sequenceConfirm: '切り替える',
      assistant: {
        title: 'アシスタントが作業中です',
        description: '離れると現在のリクエストは停止します。会話は残ります。',
      },
    },
  },
}
