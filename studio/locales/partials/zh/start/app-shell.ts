/**
 * Holds the Chinese texts about new versions, from the check through the download to the restart;
 * version and time are filled in.
 */
export default {
  appShell: {
    newVersionAvailable: 'Quobrix Studio 有新版本可用。',
    saveAndReload: '保存并重新加载',
    reloadWithoutSaving: '不保存，直接重新加载',
    update: {
      checking: '正在检查更新…',
      downloading: '正在下载更新。你可以继续工作。',
      readyVersion: '已下载版本 {{version}}。重新启动即可安装。',
      ready: '已下载更新。重新启动即可安装。',
      upToDate: '已是最新版本。检查时间：{{time}}。',
      automatic: '会自动检查更新。',
      off: '自动更新已关闭。',
      restart: '重新启动以更新',
    },
  },
}
