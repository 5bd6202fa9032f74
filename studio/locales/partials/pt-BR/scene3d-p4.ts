/**
 * Texts for HDRI environments and for orbiting a camera around a parent null.
 */
export const media = { type: { environment: 'Ambiente 3D (HDRI)' } }

/**
 * The refusal tells the user to detach the camera first, because the action sets the null as its
 * parent.
 */
export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Adiciona um nulo 3D no ponto de interesse e o define como pai da câmera. Gire o nulo para orbitar.',
    addOrbitNull: 'Adicionar nulo de órbita',
    orbitNullRefused: 'Separe primeiro a câmera da camada pai.',
  },
}

export default { media, scene3d }
