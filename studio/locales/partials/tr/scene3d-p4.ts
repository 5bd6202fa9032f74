/**
 * Turkish texts for environment media and for orbiting a camera around a null; the camera must be
 * detached from its parent first.
 */
export const media = { type: { environment: 'Çevre (HDRI)' } }

export const scene3d = {
  camera: {
    rig: 'Rig',
    orbitNullHint:
      'Hedef noktaya bir 3B null ekler ve kamerayı ona bağlar. Çevresinde dönmek için null’ı döndürün.',
    addOrbitNull: 'Yörünge null’ı ekle',
    orbitNullRefused: 'Önce kamerayı üst öğesinden ayırın.',
  },
}

export default { media, scene3d }
