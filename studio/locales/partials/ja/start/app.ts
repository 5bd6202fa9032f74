/**
 * Japanese text for app-wide failures: pages that cannot open, crashed parts of the interface, and
 * failed saves or copies. Under routeError, the cause strings explain a workspace or file problem
 * and how to recover, while the NotFound pairs cover a missing project or page and reassure that
 * other work remains. The two copyFailed strings differ: the nested one is about error details,
 * the outer one about a project copy. causeDamaged and storageFull repeat wording from the
 * failures partial, so edit them together.
 */
export default {
  app: {
    notices: '通知',
    routeError: {
      causeDamaged:
        'このプロジェクトのファイルが破損していて読み取れません。バックアップから復元するか、プロジェクトをゴミ箱に移動してください。',
      title: '問題が発生しました',
      description: 'このページの読み込みを完了できませんでした。',
      projectNotFoundTitle: 'このプロジェクトが見つかりません',
      projectNotFoundDescription:
        '移動または削除されたか、リンクが古い可能性があります。ワークスペース内のほかのプロジェクトはそのまま残っています。',
      pageNotFoundTitle: 'このページはありません',
      pageNotFoundDescription:
        'アドレスが間違っているか、リンクが古い可能性があります。プロジェクトはそのまま残っています。',
      backToProjects: 'プロジェクト一覧に戻る',
      supportHint: 'サポートが必要な場合は、エラーの詳細をコピーして開発者に送ってください。',
      copyDetails: 'エラーの詳細をコピー',
      detailsCopied: 'エラーの詳細をコピーしました',
      copyFailed: 'エラーの詳細をコピーできませんでした',
      causePermission:
        'ワークスペースのフォルダーを使う許可が失われました。もう一度接続するか、別のフォルダーを選択してください。',
      causeMissing:
        'ワークスペースのフォルダーが見つかりません。移動、名前の変更、または削除された可能性があります。',
      causeUnsupported:
        'ワークスペースのフォルダーがあるドライブは、Quobrix Studioに必要な機能の一部に対応していません。クラウド同期フォルダーやネットワークフォルダーでよく起こります。ローカルディスクのフォルダーを使うと、たいてい解決します。',
    },
    errorBoundary: {
      appError: 'Quobrix Studioで問題が発生しました',
      featureError: 'ここで問題が発生しました',
      componentError: 'この部分を表示できませんでした',
      unexpectedError: '予期しないエラーが発生しました。',
      tryAgain: '再試行',
      reloadPage: 'ページを再読み込み',
    },
    projectSaveFailed: 'プロジェクトを保存できませんでした',
    storageFull:
      '空き容量がありません。ディスクの空きを増やすか、どのプロジェクトでも使っていないメディアを削除してください。',
    copyRunning: '「{{name}}」をコピー中…',
    copyDone: '「{{name}}」をフォルダー「{{folder}}」に保存しました',
    copyFailed: 'コピーを保存できませんでした',
  },
}
