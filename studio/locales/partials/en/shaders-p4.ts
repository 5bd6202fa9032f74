/**
 * English texts for editing the passes of a shader. The hint tells users the contract they write
 * code against: passes run in order, a later one can read an earlier one, and the last one becomes
 * the layer.
 */
export const shaderEditor = {
  passes: {
    title: 'Passes',
    hint: 'Each pass is a function in the code above. They run in order, and later passes read earlier ones with pass_<name>(uv). The last pass is the layer.',
    result: 'Result',
    kindLabel: 'Kind',
    kind: { fragment: 'Fragment', compute: 'Compute' },
    scaleLabel: 'Size',
    scaleFull: 'Full',
    scaleHalf: 'Half',
    scaleQuarter: 'Quarter',
    regionWidth: 'Region width',
    regionHeight: 'Region height',
    showCode: 'Show code',
    add: { fragment: 'Add fragment pass', compute: 'Add compute pass' },
    reorder: 'Move pass {{index}}',
    remove: 'Remove pass {{index}}',
  },
}

export default { shaderEditor }
