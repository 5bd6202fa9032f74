/**
 * Korean text for a shader library: a heading that takes {{category}}, the category names, and a
 * retry after failed loading.
 */
export default {
  shaderLibrary: {
    section: '셰이더 라이브러리 · {{category}}',
    categories: {
      textures: '텍스처',
      shapes: '도형',
      shape_effects: '도형 효과',
      adjustments: '색상 조정',
      blurs: '블러',
      stylize: '스타일화',
      distortions: '왜곡',
      transitions: '전환',
    },
    credit: 'Quobrix 셰이더 라이브러리(MIT) 제공.',
    loadFailed: '셰이더 라이브러리를 불러오지 못했습니다.',
    retry: '다시 시도',
  },
}
