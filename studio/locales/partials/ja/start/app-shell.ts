/**
 * Japanese text for new versions of the app, from checking and downloading to restarting.
 * readyVersion is the wording with a known version number, and ready the same message without one.
 */
export default {
  appShell: {
    newVersionAvailable: 'Quobrix Studioの新しいバージョンがあります。',
    saveAndReload: '保存して再読み込み',
    reloadWithoutSaving: '保存せずに再読み込み',
    update: {
      checking: 'アップデートを確認しています…',
      downloading: 'アップデートをダウンロードしています。作業は続けられます。',
      readyVersion: 'バージョン{{version}}をダウンロードしました。再起動するとインストールされます。',
      ready: 'アップデートをダウンロードしました。再起動するとインストールされます。',
      upToDate: '最新の状態です。確認：{{time}}',
      automatic: 'アップデートは自動で確認されます。',
      off: '自動アップデートはオフです。',
      restart: '再起動してアップデート',
    },
  },
}
