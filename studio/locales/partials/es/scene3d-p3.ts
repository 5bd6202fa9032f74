/**
 * Names the 3D model media type and words the panel for placing, animating and shading a model.
 */
export const media = { type: { model: 'Modelo 3D' } }

/**
 * The hint separates two cases: a .glb is picked alone, a .gltf together with its files. It also
 * says the studio light lasts until the user adds lights. `summary` joins two values, so
 * "silla.glb" and "1200" give "silla.glb · 1200 triángulos".
 */
export const scene3d = {
  create: {
    model: 'Modelo 3D…',
    modelHint:
      'Un archivo .glb, o un archivo .gltf elegido junto con sus archivos. Se coloca en una pista nueva, encima de las demás, con una luz de estudio hasta que añadas luces.',
  },
  model: {
    title: 'Modelo 3D',
    summary: '{{file}} · {{triangles}} triángulos',
    missing: 'El archivo del modelo no está en la biblioteca.',
    clip: 'Animación',
    loop: 'Bucle',
    loops: { loop: 'Repetir', once: 'Reproducir una vez', pingpong: 'Ida y vuelta' },
    pivot: 'Pivote',
    pivots: {
      'bounds-center': 'Centro',
      'bounds-bottom': 'Base',
      origin: 'El origen del propio modelo',
    },
    baseColor: 'Color base',
    metalness: 'Metalicidad',
    roughness: 'Rugosidad',
    emissiveIntensity: 'Emisión',
    screen: 'Pantalla',
    noScreen: 'Ninguna',
    morphHint: 'Anima un peso con fotogramas clave para que sustituya al de la animación.',
  },
}

export default { media, scene3d }
