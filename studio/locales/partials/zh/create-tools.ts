/**
 * Simplified Chinese text for the avatar creator, animation presets and generated motion. The
 * three ask templates are complete requests in the user's voice, differing by whether a presenter,
 * a picture or an audio file is given. Their placeholders may move within the sentence but must
 * keep their names. Several preset messages state the exact obstacle, such as a transition or a
 * short clip, so the user can remove it.
 */
export const editor = {
  create: {
    working: '正在处理…',
    failed: '操作失败，请重试。',
    askInstead: '改为让助手处理',
    avatar: {
      choose: '选择数字人',
      upload: '上传',
      uploadFailed: '无法在此使用该文件。',
      script: '数字人要说的话',
      placeholder: '输入数字人要说的话…',
      audioField: '要说的内容',
      pickAudio: '从“素材”中选择音频文件',
      noAudio: '“素材”中还没有音频',
      ask: '让{{presenter}}用“{{voice}}”音色播报以下脚本：{{script}}',
      askPicture: '用图片 {{picture}} 制作数字人视频，并用“{{voice}}”音色播报以下脚本：{{script}}',
      askAudio: '制作数字人视频，让{{presenter}}说出音频文件 {{audio}} 中的内容',
    },
  },
  animatePresets: {
    searchPlaceholder: '搜索动画',
    clearSearch: '清除搜索',
    appliedToast: '已应用“{{name}}”',
    transitionBlocked: '片段上的转场没有给此动画留出空间。',
    noRoom: '片段太短，放不下此动画。',
    groupStates: '此编组由其状态控制运动。请改为给其中的图层添加动画。',
    applyFailed: '无法应用此动画。',
    saveFailed: '无法保存此动画',
    selectClipFirst: '请先选择一个片段',
    incompatibleType: '此动画适用于另一种片段：{{type}}。',
    incompatibleProperty: '此片段缺少该动画所用的属性。',
  },
  animateStages: {
    presetParameters: '设置',
    presetParametersHint: '更改所选动画的效果。',
  },
  motionGenerator: {
    duration: '时长',
    intensity: '强度',
    bakeConfirmTitle: '要将此运动转换为关键帧吗？',
    bakeConfirmDescription: '转换后可以编辑每个关键帧，但所生成运动的设置将不再起作用。',
    bakeConfirmAction: '转换为关键帧',
  },
}

export default { editor }
