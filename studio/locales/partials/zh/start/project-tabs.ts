/**
 * Holds the Chinese texts for project tabs and for leaving a project. Switching sequences has its
 * own title and confirmation, while saved and stay have one wording each.
 */
export default {
  projectTabs: {
    label: '已打开的项目',
    home: '主页',
    newProject: '新建项目',
    rename: '重命名项目',
    closeTab: '关闭标签页',
    closeOthers: '关闭其他标签页',
    closeRight: '关闭右侧标签页',
    reopen: '重新打开关闭的标签页',
    openFailed: '无法打开此项目',
    saveFailed: '无法保存“{{name}}”',
    leave: {
      title: '现在离开此项目？',
      sequenceTitle: '现在切换序列？',
      saved: '无论如何，你的编辑都会保存。',
      stay: '留在此处',
      confirm: '仍要离开',
      sequenceConfirm: '仍要切换',
      assistant: {
        title: '助手仍在工作',
        description: '离开会停止其当前请求，对话会保留。',
      },
    },
  },
}
