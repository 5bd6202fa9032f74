/**
 * Holds the Chinese texts about where projects are kept, how they move and what happens to deleted
 * ones. Unlike the other plural pairs here, bringAlong_one leaves out the number, while
 * bringAlong_other with a count of 3 reads 同时移动此浏览器中的 3 个项目.
 */
const workspaces = {
  title: '项目的保存位置',
  text: '放在你自己的文件夹里，就能查看、复制和备份它们。',
  browser: '此浏览器',
  browserFacts_one: '{{count}} 个项目。清除浏览器数据会将其删除。',
  browserFacts_other: '{{count}} 个项目。清除浏览器数据会将其删除。',
  browserEmpty: '没有项目',
  chosen: '文件夹，选择于{{time}}',
  isOpen: '使用中',
  choose: '选择文件夹…',
  forget: '从列表中移除“{{name}}”',
  forgetHint: '从列表中移除。文件夹保持原样。',
  bringAlong_one: '同时移动此浏览器中的项目',
  bringAlong_other: '同时移动此浏览器中的 {{count}} 个项目',
  bringHere: '移到这里',
  copyHere: '从文件夹复制项目…',
  copyHint:
    '要带来浏览器中 Studio 的项目：先在浏览器中为它们选择一个文件夹，再在这里选择该文件夹。原处的项目会保留。',
  noneInFolder: '“{{name}}”中没有浏览器中 Studio 的项目。',
  moving: '正在移动你的项目',
  moved_one: '{{count}} 个项目已移到“{{name}}”',
  moved_other: '{{count}} 个项目已移到“{{name}}”',
  someLeft_one: '{{count}} 个项目仍在此浏览器中',
  someLeft_other: '{{count}} 个项目仍在此浏览器中',
  moveFailed: '你的项目仍在此浏览器中',
  otherVersion: '文件夹中已有它的另一个版本。请打开两者，保留你需要的那个。',
  refused: 'Studio 无法使用“{{name}}”。请重新选择该文件夹并允许访问，或选择其他文件夹。',
  noFolders:
    '此浏览器无法打开文件夹，因此你的项目保存在浏览器自己的存储中。在 Chrome 或 Edge 中，可以放在你自己的文件夹里。',
  accessLost: { title: 'Studio 无法再使用“{{name}}”', text: '在你重新允许之前，无法保存任何内容。' },
}

/**
 * Only two texts of the auth branch stand here; they merge with whatever else a file gives under
 * that name.
 */
const auth = {
  workspaceRefusedDescription:
    '未经你允许，“{{name}}”无法打开。请允许访问；如果浏览器不再询问，请重新选择该文件夹。',
  workspaceUseBrowser: '使用此浏览器的存储',
}

/**
 * With the name 旅行, backupName reads 旅行（更新前）. The trash text states 30 days in words, so it must
 * be edited by hand whenever that period changes.
 */
const projects = {
  backupName: '{{name}}（更新前）',
  trash: {
    title: '回收站',
    text: '项目在回收站中保留 30 天后会被永久删除。',
    empty: '回收站是空的。',
    deleted: '删除于{{time}}',
    putBack: '还原',
    deleteForGood: '永久删除',
    confirm: '永久删除“{{name}}”？',
    confirmText: '未被其他项目使用的媒体也会一并删除。此操作无法撤销。',
  },
}

/**
 * The property names become the first word of each key, as in projects.trash.title.
 */
export default { workspaces, auth, projects }
