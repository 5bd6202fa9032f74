/**
 * Korean texts for importing 3D models and setting their animation, pivot and surface.
 */
export const media = { type: { model: '3D 모델' } }

/**
 * modelHint says that studio lighting applies until a light is added. morphHint gives the order of
 * precedence: keyframes on the weights win over the clip's own motion.
 */
export const scene3d = {
  create: {
    model: '3D 모델…',
    modelHint:
      '.glb 파일 또는 관련 파일과 함께 선택한 .gltf 파일입니다. 맨 위 새 트랙에 놓이며, 조명을 추가하기 전까지 스튜디오 조명을 받습니다.',
  },
  model: {
    title: '3D 모델',
    summary: '{{file}} · 삼각형 {{triangles}}개',
    missing: '모델 파일이 라이브러리에 없습니다.',
    clip: '애니메이션',
    loop: '반복',
    loops: { loop: '계속 반복', once: '한 번 재생', pingpong: '왕복' },
    pivot: '피벗',
    pivots: {
      'bounds-center': '중심',
      'bounds-bottom': '바닥',
      origin: '모델 자체 원점',
    },
    baseColor: '기본 색상',
    metalness: '금속성',
    roughness: '거칠기',
    emissiveIntensity: '발광',
    screen: '화면',
    noScreen: '없음',
    morphHint: '가중치에 키프레임을 설정하면 클립의 움직임보다 우선합니다.',
  },
}

export default { media, scene3d }
