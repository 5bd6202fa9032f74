/**
 * Korean texts for the preset library: searching, saving, text styles, fills and transition
 * directions. The parts pair separates what a saved preset carries from what stays on the clip.
 * noCut explains that a transition needs two clips that touch.
 */
export default {
  library: {
    search: '라이브러리 검색',
    none: '“{{query}}”에 대한 결과가 없습니다.',
    sampleText: '제목',
    newText: '텍스트 입력',
    noCut: '전환을 넣으려면 서로 맞닿은 클립 두 개가 필요합니다.',
    looks: '룩',
    saved: '저장됨',
    save: '저장',
    rename: '이름 변경',
    savedFor: '저장 대상',
    design: '디자인',
    textStyles: {
      essential: '기본',
      broadcast: '방송',
      editorial: '에디토리얼',
      launch: '출시',
      social: '소셜',
    },
    fills: {
      title: '배경',
      solid: '단색',
      gradient: '그라디언트',
    },
    animated: {
      text: '텍스트',
      motion: '클립',
    },
    parts: {
      carried: '프리셋에 포함',
      left: '클립에 남음',
    },
    direction: '방향',
    directions: {
      'from-left': '왼쪽에서',
      'from-right': '오른쪽에서',
      'from-top': '위에서',
      'from-bottom': '아래에서',
    },
    pace: '속도 변화',
    linear: '일정하게',
  },
}
