/**
 * Simplified Chinese text for account settings, the browser page that signs in the desktop app,
 * and the problem report form. Each constant becomes one namespace of the default export.
 */
const account = {
  label: '账户',
  settings: '设置',
  tabs: {
    general: '通用',
    editing: '剪辑',
    agents: '智能体',
    privacy: '隐私',
    account: '账户',
  },
  autosave: '自动保存',
  autosaveDescription: '你工作时保存已打开项目的频率。',
  autosaveOff: '关闭',
  autosaveEvery_one: '每分钟',
  autosaveEvery_other: '每 {{count}} 分钟',
  showFilmstrips: '胶片条',
  showFilmstripsDescription: '时间线上的视频片段显示画面。',
  updates: '更新',
  update: {
    check: '检查更新',
    checking: '正在检查',
    downloading: '正在下载',
    installing: '正在保存并重新启动',
    move: '移到“应用程序”',
  },
  signOut: '退出登录',
}

/**
 * The browser hands the sign-in over to the desktop app, which is why the error texts send the
 * user back to the app to start again. The bold tag in openTip must stay paired around the app
 * name.
 */
const auth = {
  desktop: {
    title: '登录桌面应用',
    description: '浏览器会把登录转交给这台电脑上的 Quobrix Studio。',
    continueAs: '以 {{name}} 的身份继续',
    otherAccount: '使用其他账户',
    opening: '正在登录应用…',
    doneTitle: '你已登录',
    doneDescription: '请回到桌面应用继续。可以关闭此标签页。',
    openTip: '没有任何反应？请允许浏览器打开 <b>Quobrix Studio</b>。',
    openAgain: '打开应用',
    failed: '登录失败。请重试，或从应用中重新开始。',
    invalid: '此登录链接无效。请从应用中重新开始。',
  },
}

const privacy = {
  report: {
    title: '报告问题',
    description: '报告包含失败请求的步骤，不含文件名和人名。',
    note: '出了什么问题？',
    withMessages: '附上对话内容',
    sent: '谢谢，报告已发送。',
    failed: '无法发送报告',
  },
}

export default { account, auth, privacy }
