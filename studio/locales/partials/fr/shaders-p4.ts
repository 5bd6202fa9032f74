/**
 * Supplies French labels for a list of shader passes. The hint also teaches the rules: passes run
 * in order, later ones read earlier ones, and the last one is the layer. The pass_ call inside it
 * is code that users type, so it stays untranslated.
 */
export const shaderEditor = {
  passes: {
    title: 'Passes',
    hint: 'Chaque passe est une fonction du code ci-dessus. Elles s’exécutent dans l’ordre, et les suivantes lisent les précédentes avec pass_<name>(uv). La dernière passe est le calque.',
    result: 'Résultat',
    kindLabel: 'Type',
    kind: { fragment: 'Fragment', compute: 'Calcul' },
    scaleLabel: 'Taille',
    scaleFull: 'Entière',
    scaleHalf: 'Moitié',
    scaleQuarter: 'Quart',
    regionWidth: 'Largeur de la zone',
    regionHeight: 'Hauteur de la zone',
    showCode: 'Afficher le code',
    add: { fragment: 'Ajouter une passe de fragment', compute: 'Ajouter une passe de calcul' },
    reorder: 'Déplacer la passe {{index}}',
    remove: 'Supprimer la passe {{index}}',
  },
}

export default { shaderEditor }
