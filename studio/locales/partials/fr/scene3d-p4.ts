/**
 * French wording for HDRI environments as a media type and for orbiting a camera around a subject
 * through a 3D null.
 */
export const media = { type: { environment: 'Environnement (HDRI)' } }

/**
 * The camera gets the null as its parent, which is why `orbitNullRefused` asks to detach an
 * existing parent first.
 */
export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Ajoute un objet nul 3D au point ciblé et lui rattache la caméra. Faites pivoter l’objet nul pour tourner autour du sujet.',
    addOrbitNull: 'Ajouter un nul d’orbite',
    orbitNullRefused: 'Détachez d’abord la caméra de son parent.',
  },
}

export default { media, scene3d }
