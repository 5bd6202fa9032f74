/**
 * Holds the French wording of the motion panel: keyframes, parenting, retiming and linked axes.
 * The range texts are built to be chained, which is why `rangeLayers` starts with "sur": 3
 * keyframes and 2 layers read "3 images clés" followed by "sur 2 calques". Each part has its own
 * count, since one lookup can settle just one plural.
 */
const editor = {
  compose: {
    title: 'Mouvement',
    rename: 'Renommer',
    duplicate: 'Dupliquer',
    copy: 'Copier',
    paste: 'Coller',
    parent: 'Parent',
    noParent: 'Aucun',
    parentWhip: 'Faites glisser vers le calque que celui-ci doit suivre',
    unparentHint: 'Ctrl + clic retire le parent.',
    retimeStart: 'Étirer depuis la première image clé',
    retimeEnd: 'Étirer depuis la dernière image clé',
    rangeFrames_one: '{{count}} image',
    rangeFrames_other: '{{count}} images',
    rangeKeys_one: '{{count}} image clé',
    rangeKeys_other: '{{count}} images clés',
    rangeLayers_one: 'sur {{count}} calque',
    rangeLayers_other: 'sur {{count}} calques',
    showWhole: 'Afficher toute la timeline',
    linkAxes: 'Lier les axes de {{label}}',
    unlinkAxes: 'Délier les axes de {{label}}',
    noKeys: 'Pas encore d’images clés.',
  },
}

/**
 * Wraps the constant so that its texts resolve under paths starting with `editor.compose`.
 */
export default { editor }
