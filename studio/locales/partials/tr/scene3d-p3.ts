/**
 * Turkish texts for 3D models: the media type, the import hint and the model's settings.
 */
export const media = { type: { model: '3B model' } }

/**
 * The create group also occurs in the other scene3d partials with different keys, so only a deep
 * merge keeps all of them. A .gltf can refer to separate files, which is why the hint asks for
 * them to be selected too.
 */
export const scene3d = {
  create: {
    model: '3B model…',
    modelHint:
      'Bir .glb dosyası ya da ilgili dosyalarıyla birlikte seçilmiş bir .gltf dosyası. En üstte yeni bir ize yerleşir; siz ışık ekleyene kadar stüdyo ışığıyla aydınlatılır.',
  },
  model: {
    title: '3B model',
    summary: '{{file}} · {{triangles}} üçgen',
    missing: 'Modelin dosyası kitaplıkta yok.',
    clip: 'Animasyon',
    loop: 'Döngü',
    loops: { loop: 'Yinele', once: 'Bir kez oynat', pingpong: 'Gidip gel' },
    pivot: 'Pivot',
    pivots: {
      'bounds-center': 'Orta',
      'bounds-bottom': 'Alt',
      origin: 'Modelin kendi başlangıç noktası',
    },
    baseColor: 'Temel renk',
    metalness: 'Metallik',
    roughness: 'Pürüzlülük',
    emissiveIntensity: 'Işıma',
    screen: 'Ekran',
    noScreen: 'Yok',
    morphHint: 'Animasyonun yerine geçmesi için bir ağırlığa anahtar kare ekleyin.',
  },
}

export default { media, scene3d }
