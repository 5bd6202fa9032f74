/**
 * Texts that extend the shader editor and the transition panel to shaders used as transitions.
 */
export const editor = {
  transitions: { category: { shaders: 'Shaders' } },
  transitionPanel: { missingShader: 'O shader desta transição está faltando.' },
}

/**
 * The starter and uses branches add to ones defined in sibling partials, so they must be merged
 * key by key. A transition is identified by its two clips, as in "Transição A → B".
 */
export const shaderEditor = {
  starter: {
    transitionName: 'Minha transição',
    transitionDescription:
      'Dissolve com ruído e uma borda luminosa. Edite o código para deixá-la com a sua cara.',
  },
  uses: {
    transition: 'Transição {{from}} → {{to}}',
    transitionElsewhere: 'Uma transição em outra linha do tempo',
    forkTransition: 'Fazer uma cópia para esta transição',
    emptyTransition: 'Nenhuma transição usa este shader ainda.',
  },
}

export default { editor, shaderEditor }
