/**
 * Words the motion panel for keyframes, parenting and retiming. Frames, keyframes and layers each
 * have their own plural pair because one `count` selects the form of one text. A range of 12
 * keyframes on one layer therefore needs two lookups, giving "12 fotogramas clave" and "en 1
 * capa". The parent texts belong together: one explains dragging to the layer to follow, the other
 * how to undo it.
 */
const editor = {
  compose: {
    title: 'Movimiento',
    rename: 'Cambiar nombre',
    duplicate: 'Duplicar',
    copy: 'Copiar',
    paste: 'Pegar',
    parent: 'Capa superior',
    noParent: 'Ninguna',
    parentWhip: 'Arrastra hasta la capa que esta debe seguir',
    unparentHint: 'Ctrl + clic quita la capa superior.',
    retimeStart: 'Cambiar el tiempo desde el primer fotograma clave',
    retimeEnd: 'Cambiar el tiempo desde el último fotograma clave',
    rangeFrames_one: '{{count}} fotograma',
    rangeFrames_other: '{{count}} fotogramas',
    rangeKeys_one: '{{count}} fotograma clave',
    rangeKeys_other: '{{count}} fotogramas clave',
    rangeLayers_one: 'en {{count}} capa',
    rangeLayers_other: 'en {{count}} capas',
    showWhole: 'Mostrar toda la línea de tiempo',
    linkAxes: 'Vincular los ejes de {{label}}',
    unlinkAxes: 'Desvincular los ejes de {{label}}',
    noKeys: 'Aún no hay fotogramas clave.',
  },
}

export default { editor }
