/**
 * Texts for 3D model files: their media type, how to add one, and how to set its animation, pivot
 * and surface. A .gltf file has to be chosen together with the files it refers to, while a .glb
 * stands alone, and the hint says so.
 */
export const media = { type: { model: 'Modelo 3D' } }

/**
 * The scene3d root and its create branch also occur in sibling partials with other keys. Combining
 * them needs a deep merge, since a shallow spread would keep just the last create.
 */
export const scene3d = {
  create: {
    model: 'Modelo 3D…',
    modelHint:
      'Um arquivo .glb, ou um arquivo .gltf escolhido junto com os arquivos dele. Fica em uma nova faixa, acima das outras, com uma luz de estúdio até você adicionar luzes.',
  },
  model: {
    title: 'Modelo 3D',
    summary: '{{file}} · {{triangles}} triângulos',
    missing: 'O arquivo do modelo não está na biblioteca.',
    clip: 'Animação',
    loop: 'Loop',
    loops: { loop: 'Repetir', once: 'Reproduzir uma vez', pingpong: 'Ida e volta' },
    pivot: 'Pivô',
    pivots: {
      'bounds-center': 'Centro',
      'bounds-bottom': 'Base',
      origin: 'A origem do próprio modelo',
    },
    baseColor: 'Cor base',
    metalness: 'Metalicidade',
    roughness: 'Rugosidade',
    emissiveIntensity: 'Emissão',
    screen: 'Tela',
    noScreen: 'Nenhuma',
    morphHint: 'Anime um peso com quadros-chave para que ele substitua o da animação.',
  },
}

export default { media, scene3d }
