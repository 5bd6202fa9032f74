/**
 * Gives the French wording for shader transitions in the editor and the shader editor. Both groups
 * are named exports and are bundled again in the default export, so a new group needs adding in
 * both places.
 */
export const editor = {
  transitions: { category: { shaders: 'Shaders' } },
  transitionPanel: { missingShader: 'Le shader de cette transition est introuvable.' },
}

/**
 * The arrow label needs both ends: from A and to B reads "Transition A → B".
 */
export const shaderEditor = {
  starter: {
    transitionName: 'Ma transition',
    transitionDescription:
      'Fondu à travers du bruit avec un bord lumineux. Modifiez le code pour en faire votre propre transition.',
  },
  uses: {
    transition: 'Transition {{from}} → {{to}}',
    transitionElsewhere: 'Une transition dans une autre timeline',
    forkTransition: 'Créer une copie pour cette transition',
    emptyTransition: 'Aucune transition n’utilise encore ce shader.',
  },
}

export default { editor, shaderEditor }
