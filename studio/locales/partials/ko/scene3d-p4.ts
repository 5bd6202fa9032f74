/**
 * Korean texts for HDRI environments and the camera's orbit null.
 */
export const media = { type: { environment: '환경(HDRI)' } }

/**
 * orbitNullRefused applies while the camera still has a parent, as the null is to become its
 * parent.
 */
export const scene3d = {
  camera: {
    rig: '리그',
    orbitNullHint:
      '관심 지점에 3D 널을 추가하고 카메라의 상위 항목으로 지정합니다. 널을 회전하면 카메라가 궤도를 돕니다.',
    addOrbitNull: '궤도 널 추가',
    orbitNullRefused: '먼저 카메라를 상위 항목에서 분리하세요.',
  },
}

export default { media, scene3d }
