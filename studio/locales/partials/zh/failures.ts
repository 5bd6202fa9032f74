/**
 * Simplified Chinese messages for full storage, a damaged project file and a failed copy.
 */
const editor = {
  saveState: {
    storageFull: '空间已用完。请释放一些磁盘空间，或删除没有项目需要的素材。',
  },
}

const app = {
  notices: '通知',
  routeError: {
    causeDamaged: '此项目的一个文件已损坏，无法读取。请从备份中恢复该文件，或将项目移到回收站。',
  },
}

export default { editor, app, export: { dialog: { copyFailed: '无法保存副本' } } }
