/**
 * Turkish texts for the passes of a shader. The hint states the order rule: passes run in
 * sequence, later ones read earlier ones through pass_<name>(uv), and the last one is the layer
 * itself. That call is code and stays untranslated.
 */
export const shaderEditor = {
  passes: {
    title: 'Pass’ler',
    hint: 'Her pass, yukarıdaki kodda bir işlevdir. Sırayla çalışırlar; sonrakiler öncekileri pass_<name>(uv) ile okur. Son pass katmanın kendisidir.',
    result: 'Sonuç',
    kindLabel: 'Tür',
    kind: { fragment: 'Fragment', compute: 'Compute' },
    scaleLabel: 'Boyut',
    scaleFull: 'Tam',
    scaleHalf: 'Yarım',
    scaleQuarter: 'Çeyrek',
    regionWidth: 'Bölge genişliği',
    regionHeight: 'Bölge yüksekliği',
    showCode: 'Kodu göster',
    add: { fragment: 'Fragment pass’i ekle', compute: 'Compute pass’i ekle' },
    reorder: 'Pass {{index}}: taşı',
    remove: 'Pass {{index}}: kaldır',
  },
}

export default { shaderEditor }
