/**
 * Japanese texts for choosing where projects live: in the browser or in a folder the user picks,
 * including moving, copying and losing access. Keys ending in _one and _other are plural forms;
 * Japanese has no singular form, so most pairs repeat one text. bringAlong differs: its _one form
 * leaves the number out, while _other with a count of 3 reads 3件. Messages that quote {{name}}
 * supply the 「」 marks themselves, so the name is passed bare.
 */
export default {
  workspaces: {
    title: 'プロジェクトの保存場所',
    text: '自分のフォルダーに置くと、中身を確認したり、コピーやバックアップをしたりできます。',
    browser: 'このブラウザー',
    browserFacts_one: '{{count}}件のプロジェクト。ブラウザーのデータを消去すると削除されます。',
    browserFacts_other: '{{count}}件のプロジェクト。ブラウザーのデータを消去すると削除されます。',
    browserEmpty: 'プロジェクトなし',
    chosen: 'フォルダー（{{time}}に選択）',
    isOpen: '使用中',
    choose: 'フォルダーを選択…',
    forget: '{{name}}をリストから外す',
    forgetHint: 'リストから外します。フォルダーはそのまま残ります。',
    bringAlong_one: 'このブラウザーのプロジェクトも移動する',
    bringAlong_other: 'このブラウザーのプロジェクト{{count}}件も移動する',
    bringHere: 'ここに移動',
    copyHere: 'フォルダーからプロジェクトをコピー…',
    copyHint:
      'ブラウザー版 Studio のプロジェクトは、まずブラウザー側で保存先のフォルダーを選び、次にここでそのフォルダーを選んでください。元のプロジェクトも残ります。',
    noneInFolder: '「{{name}}」にブラウザー版 Studio のプロジェクトはありません。',
    moving: 'プロジェクトを移動しています',
    moved_one: '{{count}}件のプロジェクトを「{{name}}」に移動しました',
    moved_other: '{{count}}件のプロジェクトを「{{name}}」に移動しました',
    someLeft_one: '{{count}}件のプロジェクトがまだこのブラウザーにあります',
    someLeft_other: '{{count}}件のプロジェクトがまだこのブラウザーにあります',
    moveFailed: 'プロジェクトはまだこのブラウザーにあります',
    otherVersion: 'フォルダーにはすでに別のバージョンがあります。両方を開いて、必要なほうを残してください。',
    refused:
      'Studioは「{{name}}」を使用できません。フォルダーをもう一度選択してアクセスを許可するか、別のフォルダーを選択してください。',
    noFolders:
      'このブラウザーはフォルダーを開けないため、プロジェクトはブラウザー内に保存されます。ChromeまたはEdgeでは自分のフォルダーに置けます。',
    accessLost: {
      title: 'Studioは「{{name}}」を使用できなくなりました',
      text: 'もう一度許可するまで、何も保存できません。',
    },
  },
}
