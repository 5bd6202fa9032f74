/**
 * Korean texts for writing, importing and applying custom shaders. The control and input hints
 * quote code: a control named glow is read as params.glow, and an input named mask as
 * input_mask(uv). The <name> in them is a slot in that code, not a markup pair, and must stay
 * untranslated.
 */
export const shaderEditor = {
  title: '셰이더 {{name}}',
  shaderName: '셰이더 이름',
  code: '코드',
  save: '저장',
  duplicate: '복제',
  reorder: '{{name}} 이동',
  remove: '{{name}} 제거',
  controls: {
    title: '컨트롤',
    hint: '인스펙터에 표시됩니다. 코드에서는 params.<name>으로 읽습니다.',
    empty: '아직 컨트롤이 없습니다.',
    add: '컨트롤 추가',
    type: '유형',
    min: '최소',
    max: '최대',
    default: '기본값',
    types: {
      number: '숫자',
      int: '정수',
      angle: '각도',
      color: '색상',
      point: '지점',
      checkbox: '체크 상자',
      select: '선택',
    },
  },
  inputs: {
    title: '입력',
    hint: '다른 레이어입니다. 코드에서는 input_<name>(uv)로 읽습니다.',
    empty: '다른 레이어를 읽지 않습니다.',
    add: '입력 추가',
    required: '레이어 필요',
    consume: '원본 레이어 숨기기',
    wrap: {
      label: '가장자리 바깥',
      clamp: '가장자리 늘이기',
      repeat: '반복',
      mirror: '미러',
    },
    filter: {
      label: '크기 조절',
      linear: '부드럽게',
      nearest: '선명한 픽셀',
    },
  },
  uses: {
    title: '사용 위치',
    empty: '아직 이 셰이더를 사용하는 레이어가 없습니다.',
    fork: '이 레이어용 사본 만들기',
  },
  kinds: {
    effect: '효과',
    generator: '레이어',
    transition: '전환',
  },
  own: '이 프로젝트',
  delete: '{{name}} 삭제(사용 중인 곳에서도 제거)',
  starter: {
    effectName: '내 셰이더',
  },
  leave: {
    title: '저장하지 않고 닫을까요?',
    text: '셰이더가 아직 그려지지 않아 변경 내용을 저장할 수 없습니다.',
    stay: '계속 편집',
    discard: '변경 내용 버리기',
  },
}

/**
 * useAs asks what the shader will be used for, while use is the import button; the keys look alike
 * but are not interchangeable.
 */
export const shaderImport = {
  title: '셰이더 가져오기',
  dialect: '코드 종류',
  useAs: '용도',
  source: '코드',
  paste: '여기에 코드를 붙여 넣으세요',
  name: '이름',
  license: '라이선스',
  author: '제작자',
  url: '링크',
  use: '가져오기',
  replace: '셰이더 바꾸기',
}

/**
 * Labels for shader actions, keyed by upper-case action name. Creating an effect and creating a
 * transition share one text, so the two steps read the same.
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: '셰이더 레이어 추가',
  APPLY_LIBRARY_SHADER: '셰이더 적용',
  CREATE_SHADER_EFFECT: '새 셰이더',
  CREATE_SHADER_TRANSITION: '새 셰이더',
  SET_LIBRARY_TRANSITION: '전환 셰이더 변경',
}

/**
 * All three named exports are repeated here under the same keys.
 */
export default { history, shaderEditor, shaderImport }
