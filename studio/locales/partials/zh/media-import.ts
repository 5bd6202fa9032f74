/**
 * Simplified Chinese text for importing numbered images as one clip.
 */
export default {
  mediaImport: {
    sequences: '将带编号的图片导入为一个片段',
    sequencesDescription:
      '同时选择三张或更多带编号的图片（例如 shot_0001.png 和 shot_0002.png）时，它们会合成为一个视频。',
    sequenceFps: '图片序列的帧率',
    projectRate: '与项目相同',
  },
}
