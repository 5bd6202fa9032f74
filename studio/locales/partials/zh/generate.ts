/**
 * Simplified Chinese text for generating media with AI. The privacy note quotes the “生成” button,
 * so it must follow the generate label. With a price, make shows the cost on the same action.
 */
export const editor = {
  generate: {
    open: '用 AI 生成',
    modes: { image: '图片', video: '视频', audio: '音频', voice: '语音' },
    generate: '生成',
    make: '生成 · {{price}}',
    retry: '重试',
    loadingModels: '正在加载模型…',
    switchedOff: '此模型暂时不可用。',
    privacy:
      '只有在你点击“生成”后，提示词和附件才会离开此设备。结果会放到时间线的播放头处，并保存到此项目的“素材”中。',
    ask: '用 {{model}} 生成以下内容：{{prompt}}',
    actions: {
      menu: '用 AI 生成',
      animate: '让图片动起来',
      edit: '用提示词编辑',
      removeBackground: '移除背景',
      upscale: '用 AI 提升分辨率',
      animateFrame: '让播放头处的画面动起来',
    },
  },
}

export default { editor }
