/**
 * Texts for environment pictures and for the camera's orbit rig.
 */
export const media = { type: { environment: 'Environment (HDRI)' } }

/**
 * The orbit null becomes the camera's parent, so a camera that already has one is refused and
 * `orbitNullRefused` says what to do first.
 */
export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Adds a 3D null at the point of interest and parents the camera to it. Turn the null to orbit.',
    addOrbitNull: 'Add orbit null',
    orbitNullRefused: 'Detach the camera from its parent first.',
  },
}

export default { media, scene3d }
