/**
 * English texts for shader transitions: their category, a warning for a missing shader, a starter
 * shader and the places that use one.
 */
export const editor = {
  transitions: { category: { shaders: 'Shaders' } },
  transitionPanel: { missingShader: 'The shader of this transition is missing.' },
}

/**
 * Other shader partials also export a shaderEditor object, and shaders-p2.ts has its own uses
 * group, so only a deep merge keeps the entries of both.
 */
export const shaderEditor = {
  starter: {
    transitionName: 'My transition',
    transitionDescription: 'Dissolves through noise with a glowing edge. Edit the code to make it your own.',
  },
  uses: {
    transition: 'Transition {{from}} → {{to}}',
    transitionElsewhere: 'A transition in another timeline',
    forkTransition: 'Make a copy for this transition',
    emptyTransition: 'No transition uses this shader yet.',
  },
}

export default { editor, shaderEditor }
