/**
 * Japanese text for HDRI environments and for orbiting a camera by parenting it to a null.
 */
export const media = { type: { environment: '環境（HDRI）' } }

export const scene3d = {
  camera: {
    rig: 'リグ',
    orbitNullHint: '目標点に3Dヌルを追加し、カメラの親にします。ヌルを回転させるとカメラが周回します。',
    addOrbitNull: '軌道ヌルを追加',
    orbitNullRefused: '先にカメラを親から切り離してください。',
  },
}

export default { media, scene3d }
