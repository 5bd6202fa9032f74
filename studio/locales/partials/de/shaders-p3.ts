/**
 * Adds German texts for shaders used as transitions, split between the editor and shaderEditor
 * roots. If these objects are joined with other partials that use the same roots, the join has to
 * go into nested keys.
 */
export const editor = {
  transitions: { category: { shaders: 'Shader' } },
  transitionPanel: { missingShader: 'Der Shader dieses Übergangs fehlt.' },
}

/**
 * The uses branch also exists in shaders-p2.ts with the key inComposition; replacing one branch by
 * the other would lose texts.
 */
export const shaderEditor = {
  starter: {
    transitionName: 'Mein Übergang',
    transitionDescription:
      'Löst das Bild durch Rauschen mit leuchtendem Rand auf. Ändere den Code, um deinen eigenen daraus zu machen.',
  },
  uses: {
    transition: 'Übergang {{from}} → {{to}}',
    transitionElsewhere: 'Ein Übergang in einer anderen Timeline',
    forkTransition: 'Kopie für diesen Übergang anlegen',
    emptyTransition: 'Noch kein Übergang verwendet diesen Shader.',
  },
}

export default { editor, shaderEditor }
