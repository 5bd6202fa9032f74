/**
 * Holds the Chinese notices about repaired, replaced, missing or damaged projects. Two of them
 * quote the label 未保存。重试 word for word, so it must match the wording people see.
 */
export default {
  project: {
    repaired: '此项目在打开时已修复',
    planUnreadable: '无法读取此项目的计划',
    planKept: '它会原样保留在项目中。',
    otherVersion: '{{name}}（其他更改）',
    changedTwice: '另一个程序更改了此项目中的相同内容',
    otherVersionKept: '它的版本已保留为项目“{{name}}”。',
    olderCopy: '此项目的文件被较旧的副本取代了',
    olderCopyKept: '你的工作内容保持不变。该副本已保留为项目“{{name}}”。',
    fileGone: '项目“{{name}}”的文件不见了。你的工作内容还在：点击“未保存。重试”即可重新写入。',
    fileDamaged:
      '项目“{{name}}”的文件已损坏。你的工作内容还在：点击“未保存。重试”即可重新写入。损坏的文件会保留在旁边。',
  },
}
