/**
 * Adds the transition side of shaders: the category name, a missing-shader message and the
 * editor's transition texts.
 */
export const editor = {
  transitions: { category: { shaders: 'Shaders' } },
  transitionPanel: { missingShader: 'Falta el shader de esta transición.' },
}

/**
 * `starter` and `uses` also exist in the main shader editor texts with different children, so a
 * shallow merge would drop one set.
 */
export const shaderEditor = {
  starter: {
    transitionName: 'Mi transición',
    transitionDescription: 'Disuelve con ruido y un borde luminoso. Edita el código para hacerla tuya.',
  },
  uses: {
    transition: 'Transición {{from}} → {{to}}',
    transitionElsewhere: 'Una transición en otra línea de tiempo',
    forkTransition: 'Hacer una copia para esta transición',
    emptyTransition: 'Ninguna transición usa todavía este shader.',
  },
}

export default { editor, shaderEditor }
