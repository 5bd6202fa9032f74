/**
 * Holds the Chinese texts that ask for consent to reports and describe them. Several sentences
 * promise what is left out, such as file names, so they must stay true to what is really sent.
 */
export default {
  privacy: {
    prompt: {
      title: '愿意帮助改进 Quobrix Studio 吗？',
      description: '经你允许，Studio 会将以下信息发送给开发者。它绝不会发送你的素材、项目或你输入的内容。',
      notNow: '以后再说',
      allowAll: '允许',
    },
    errors: '错误报告',
    errorsDescription: '程序中出了什么问题、出在哪里，不含文件名和地址。',
    agent: '助手质量',
    agentDescription: '助手运行了哪些工具，以及是否成功。',
    usage: '使用情况',
    usageDescription: '使用了哪些功能，以及运行速度如何。',
    report: {
      send: '发送报告',
      title: '报告问题',
      description: '报告包含失败请求的步骤，不含文件名和人名。',
      note: '出了什么问题？',
      withMessages: '附上对话内容',
      sent: '谢谢，报告已发送。',
      failed: '无法发送报告',
    },
  },
}
