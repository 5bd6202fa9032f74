/**
 * Holds the Chinese texts for the run modes and for full access. Several of them repeat that paid
 * steps still ask and that direct file changes cannot be undone, so a change to either rule
 * touches more than one sentence. The footer also quotes a settings path by name.
 */
export default {
  runMode: {
    label: '运行模式：{{mode}}',
    heading: '运行方式',
    ask: '询问',
    askDescription: '每次编辑、导入和消费前都会询问。',
    plan: '计划',
    planDescription: '先显示计划和所需积分，经你批准后再制作。',
    auto: '自动',
    autoDescription: '从头到尾自动运行。编辑均可撤销；删除或覆盖你的文件前仍会询问。',
    autoFullAccessDescription: '以完全访问权限从头到尾自动运行：使用自带工具时不再询问，包括删除操作。',
    footer: '付费步骤始终会询问。完全访问权限位于“设置 › 智能体”。',
    fullAccess: '完全访问权限',
    fullAccessSettingDescription:
      '在自动模式下，智能体使用自带工具时不再询问，包括删除操作。它直接对文件所做的更改无法撤销。付费步骤仍会询问。',
    fullAccessConfirmTitle: '要开启完全访问权限吗？',
    fullAccessConfirmDescription:
      '智能体可以不经询问就运行命令、更改或删除文件，并以你的账户使用网络或已连接的服务。它直接对文件所做的更改无法通过时间线的撤销功能恢复。付费步骤仍会询问。',
    keepFullAccess: '新对话也使用此设置',
    fullAccessConfirm: '开启完全访问权限',
    cancel: '取消',
    approveAndBuild: '批准并制作',
  },
}
