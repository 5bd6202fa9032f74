/**
 * Texts for shaders made of several passes. Order matters: a later pass reads earlier ones through
 * pass_<name>(uv), and the last pass becomes the layer, so moving a pass can change the result.
 * That function name is code and stays untranslated.
 */
export const shaderEditor = {
  passes: {
    title: 'Passagens',
    hint: 'Cada passagem é uma função do código acima. Elas são executadas em ordem, e as posteriores leem as anteriores com pass_<name>(uv). A última passagem é a camada.',
    result: 'Resultado',
    kindLabel: 'Tipo',
    kind: { fragment: 'Fragmento', compute: 'Computação' },
    scaleLabel: 'Tamanho',
    scaleFull: 'Inteiro',
    scaleHalf: 'Metade',
    scaleQuarter: 'Um quarto',
    regionWidth: 'Largura da região',
    regionHeight: 'Altura da região',
    showCode: 'Mostrar código',
    add: { fragment: 'Adicionar passagem de fragmento', compute: 'Adicionar passagem de computação' },
    reorder: 'Mover passagem {{index}}',
    remove: 'Remover passagem {{index}}',
  },
}

export default { shaderEditor }
