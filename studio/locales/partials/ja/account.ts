/**
 * Holds Japanese text for the account menu, desktop sign-in and problem reports, as three private
 * constants joined in the default export. The keyboard tab label sits apart, in editor-shell.ts
 * under the same account.tabs path. The two objects therefore have to be merged in depth, as a
 * shallow merge would let one tabs object replace the other. For autosave, a count of 5 gives
 * "5分ごと".
 */
const account = {
  label: 'アカウント',
  settings: '設定',
  tabs: {
    general: '一般',
    editing: '編集',
    agents: 'エージェント',
    privacy: 'プライバシー',
    account: 'アカウント',
  },
  autosave: '自動保存',
  autosaveDescription: '作業中に、開いているプロジェクトを保存する間隔。',
  autosaveOff: 'オフ',
  autosaveEvery_one: '1分ごと',
  autosaveEvery_other: '{{count}}分ごと',
  showFilmstrips: 'フィルムストリップ',
  showFilmstripsDescription: 'タイムラインのビデオクリップに映像を表示します。',
  updates: 'アップデート',
  update: {
    check: 'アップデートを確認',
    checking: '確認中',
    downloading: 'ダウンロード中',
    installing: '保存して再起動中',
    move: '「アプリケーション」に移動',
  },
  signOut: 'サインアウト',
}

/**
 * Covers the handover of a sign-in from the browser to the desktop app. The b tags in openTip must
 * stay paired around the app name, as they mark it for emphasis.
 */
const auth = {
  desktop: {
    title: 'デスクトップアプリにサインイン',
    description: 'ブラウザーから、このコンピューターのQuobrix Studioにサインインを引き継ぎます。',
    continueAs: '{{name}}として続行',
    otherAccount: '別のアカウントを使う',
    opening: 'アプリにサインインしています…',
    doneTitle: 'サインインしました',
    doneDescription: 'デスクトップアプリに戻ってください。このタブは閉じてかまいません。',
    openTip: '何も開きませんか？ブラウザーが<b>Quobrix Studio</b>を開くことを許可してください。',
    openAgain: 'アプリを開く',
    failed: 'サインインできませんでした。もう一度試すか、アプリからやり直してください。',
    invalid: 'このサインインリンクは無効です。アプリからやり直してください。',
  },
}

const privacy = {
  report: {
    title: '問題を報告',
    description: 'レポートには失敗したリクエストの手順が含まれます。ファイル名や人名は含まれません。',
    note: '何が起きましたか？',
    withMessages: '会話の内容を含める',
    sent: 'ありがとうございます。レポートを送信しました。',
    failed: 'レポートを送信できませんでした',
  },
}

export default { account, auth, privacy }
