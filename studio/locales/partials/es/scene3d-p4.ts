/**
 * Names the environment media type and words the camera rig that orbits around a 3D null.
 */
export const media = { type: { environment: 'Entorno (HDRI)' } }

/**
 * The refusal covers a camera that already has a parent, which must be detached before the null
 * can become its parent.
 */
export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Añade un nulo 3D en el punto de interés y le emparenta la cámara. Gira el nulo para orbitar.',
    addOrbitNull: 'Añadir nulo de órbita',
    orbitNullRefused: 'Separa primero la cámara de su capa padre.',
  },
}

export default { media, scene3d }
