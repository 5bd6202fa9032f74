/**
 * Supplies the Japanese wording for three failures: a full disk, a damaged project file and a copy
 * that could not be saved.
 */
const editor = {
  saveState: {
    storageFull:
      '空き容量がありません。ディスクの空きを増やすか、どのプロジェクトでも使っていないメディアを削除してください。',
  },
}

const app = {
  notices: '通知',
  routeError: {
    causeDamaged:
      'このプロジェクトのファイルが破損していて読み取れません。バックアップから復元するか、プロジェクトをゴミ箱に移動してください。',
  },
}

/**
 * The copy failure has no constant of its own; it is written inline here under export.dialog.
 */
export default { editor, app, export: { dialog: { copyFailed: 'コピーを保存できませんでした' } } }
