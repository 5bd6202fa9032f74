/**
 * Holds the Chinese welcome and its two questions with their answers. The greeting has a form with
 * a name and one without, so no empty placeholder needs to be shown.
 */
export default {
  onboarding: {
    checking: '正在打开 Studio…',
    welcome: '欢迎使用 Quobrix Studio。回答两个小问题，帮助我们改进产品。',
    welcomeName: '{{name}}，欢迎你。回答两个小问题，帮助我们改进 Studio。',
    skip: '跳过',
    makes: {
      title: '你想制作什么？',
      social: '社交媒体视频',
      films: '影片和纪录片',
      teaching: '课程和教程',
      products: '产品视频和广告',
      other: '其他内容',
    },
    experience: {
      title: '你对视频剪辑有多熟悉？',
      'new': '我刚开始接触',
      some: '我剪过几个视频',
      professional: '我以剪辑为职业',
    },
  },
}
