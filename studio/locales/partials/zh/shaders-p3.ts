/**
 * Adds the Chinese texts for shaders that serve as transitions, both in the editor and in the
 * shader editor.
 */
export const editor = {
  transitions: { category: { shaders: '着色器' } },
  transitionPanel: { missingShader: '此转场的着色器缺失。' },
}

/**
 * After the merge, starter holds these two texts beside effectName from shader-editor.ts.
 */
export const shaderEditor = {
  starter: {
    transitionName: '我的转场',
    transitionDescription: '以带发光边缘的杂色溶解画面。编辑代码即可打造自己的效果。',
  },
  uses: {
    transition: '转场 {{from}} → {{to}}',
    transitionElsewhere: '另一条时间线中的转场',
    forkTransition: '为此转场创建副本',
    emptyTransition: '还没有转场使用此着色器。',
  },
}

export default { editor, shaderEditor }
