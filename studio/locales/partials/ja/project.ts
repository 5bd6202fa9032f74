/**
 * Japanese messages shown when a project was repaired, changed by another program, lost its file
 * or needs a newer Studio. fileGone quotes the label the user must press, so the two must stay
 * worded alike.
 */
export default {
  project: {
    repaired: 'プロジェクトを開くときに修復しました',
    planUnreadable: 'このプロジェクトのプランを読み取れませんでした',
    planKept: 'プランはそのままプロジェクトに残ります。',
    otherVersion: '{{name}}（別の変更）',
    changedTwice: '別のプログラムがこのプロジェクトの同じ箇所を変更しました',
    otherVersionKept: 'そのバージョンはプロジェクト「{{name}}」として残してあります。',
    fileGone:
      'プロジェクト「{{name}}」のファイルが見つかりません。作業内容は残っています。「保存できませんでした。再試行」を押すと、新しく書き込みます。',
    savedByNewerVersion:
      'このプロジェクトは新しいバージョンのStudioで保存されています。開くにはStudioをアップデートしてください。',
  },
}
