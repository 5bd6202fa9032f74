/**
 * Japanese text for exporting a project to a file and opening it again elsewhere, including the
 * import stages for checking, media and project data. In doneWithout, {{count}} is the number of
 * files left out because they were not found, not the number exported.
 */
const projects = {
  import: {
    open: '書き出したプロジェクトを開く…',
    title: '書き出したプロジェクトを開く',
    hint: 'メディアは、選択したフォルダーに展開されます。',
    file: 'プロジェクトファイル',
    chooseFile: 'ファイルを選択…',
    folder: '保存先',
    chooseFolder: 'フォルダーを選択…',
    projectsFolder: '保存先の「{{folder}}」フォルダーに入れる',
    start: 'プロジェクトを読み込む',
    stages: { validating: 'ファイルを確認中…', media: 'メディアを展開中…', project: 'プロジェクトを復元中…' },
  },
  export: {
    action: 'プロジェクトを書き出す…',
    running: '「{{name}}」を書き出し中…',
    done: '「{{name}}」を書き出しました',
    doneWithout_one: '見つからない{{count}}個のファイルを除いて「{{name}}」を書き出しました',
    doneWithout_other: '見つからない{{count}}個のファイルを除いて「{{name}}」を書き出しました',
    failed: 'プロジェクトを書き出せませんでした',
    fileKind: 'Quobrixプロジェクト',
  },
}

export default { projects }
