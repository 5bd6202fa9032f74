/**
 * Turkish texts for the shader library; a category name fills the heading, so textures gives
 * "Shader kitaplığı · Dokular". The keys use underscores, as in shape_effects.
 */
export default {
  shaderLibrary: {
    section: 'Shader kitaplığı · {{category}}',
    categories: {
      textures: 'Dokular',
      shapes: 'Şekiller',
      shape_effects: 'Şekil efektleri',
      adjustments: 'Görüntü ayarları',
      blurs: 'Bulanıklıklar',
      stylize: 'Stilize',
      distortions: 'Bozmalar',
      transitions: 'Geçişler',
    },
    credit: 'Quobrix shader kitaplığından (MIT).',
    loadFailed: 'Shader kitaplığı yüklenemedi.',
    retry: 'Yeniden dene',
  },
}
