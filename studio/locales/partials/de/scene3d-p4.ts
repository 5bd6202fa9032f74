/**
 * Holds German texts for environment media and for a null object that the camera can orbit.
 */
export const media = { type: { environment: 'Umgebung (HDRI)' } }

/**
 * orbitNullRefused names the precondition: the camera must first be released from its parent
 * layer.
 */
export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Setzt ein 3D-Nullobjekt an den Zielpunkt und ordnet ihm die Kamera unter. Dreh das Nullobjekt, um den Zielpunkt zu umkreisen.',
    addOrbitNull: 'Nullobjekt zum Umkreisen',
    orbitNullRefused: 'Lös die Kamera erst von ihrer übergeordneten Ebene.',
  },
}

export default { media, scene3d }
