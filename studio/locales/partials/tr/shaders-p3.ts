/**
 * Turkish texts for transitions made with shaders, including the message for one whose shader is
 * missing.
 */
export const editor = {
  transitions: { category: { shaders: 'Shader' } },
  transitionPanel: { missingShader: 'Bu geçişin shader’ı eksik.' },
}

/**
 * The starter and uses groups also occur in shader-editor.ts with other keys, so a shallow merge
 * would drop one side. The transition text joins two clips, as in "Geçiş A → B".
 */
export const shaderEditor = {
  starter: {
    transitionName: 'Geçişim',
    transitionDescription:
      'Parlayan kenarlı gürültüyle zincirleme geçiş. Kendinize göre uyarlamak için kodu düzenleyin.',
  },
  uses: {
    transition: 'Geçiş {{from}} → {{to}}',
    transitionElsewhere: 'Başka bir zaman çizelgesindeki geçiş',
    forkTransition: 'Bu geçiş için kopya oluştur',
    emptyTransition: 'Bu shader’ı henüz hiçbir geçiş kullanmıyor.',
  },
}

export default { editor, shaderEditor }
