/**
 * Korean text for animating text by letter, word or line. slots, orders and units are keyed by
 * option value, and 'whole-clip' is quoted because of its hyphen.
 */
export default {
  textMotion: {
    sectionTitle: '텍스트 애니메이션',
    hint: '텍스트가 글자, 단어 또는 행 단위로 움직입니다. 인과 아웃은 클립의 양 끝에서, 반복은 그 사이에서 재생됩니다.',
    slots: {
      in: '인',
      out: '아웃',
      loop: '반복',
    },
    duration: '지속 시간',
    stagger: '지연',
    intensity: '강도',
    order: '순서',
    orders: {
      forward: '처음부터',
      backward: '끝에서부터',
      center: '가운데부터',
      random: '무작위',
    },
    removePreset: '{{name}} 제거',
    unit: '움직임 단위',
    units: {
      character: '글자',
      word: '단어',
      line: '행',
      'whole-clip': '텍스트 전체',
    },
  },
}
