/**
 * Korean text for shaders used as transitions. Its shaderEditor key also exists in shaders-p2, so
 * only a deep merge keeps the strings of both.
 */
export const editor = {
  transitions: { category: { shaders: '셰이더' } },
  transitionPanel: { missingShader: '이 전환의 셰이더를 찾을 수 없습니다.' },
}

export const shaderEditor = {
  starter: {
    transitionName: '내 전환',
    transitionDescription: '가장자리가 빛나는 노이즈로 디졸브합니다. 코드를 편집해 나만의 전환을 만드세요.',
  },
  uses: {
    transition: '전환 {{from}} → {{to}}',
    transitionElsewhere: '다른 타임라인의 전환',
    forkTransition: '이 전환용 사본 만들기',
    emptyTransition: '아직 이 셰이더를 사용하는 전환이 없습니다.',
  },
}

export default { editor, shaderEditor }
