/**
 * Korean text for a welcome followed by two questions, makes and experience. Both welcome strings
 * promise two questions, so adding a third means rewording both.
 */
export default {
  onboarding: {
    checking: 'Studio 여는 중…',
    welcome: 'Quobrix Studio에 오신 것을 환영합니다. 더 나은 Studio를 위해 짧은 질문 두 가지에 답해 주세요.',
    welcomeName: '{{name}}님, 환영합니다. 더 나은 Studio를 위해 짧은 질문 두 가지에 답해 주세요.',
    skip: '건너뛰기',
    makes: {
      title: '무엇을 만들고 싶으세요?',
      social: '소셜 미디어 영상',
      films: '영화와 다큐멘터리',
      teaching: '강의와 튜토리얼',
      products: '제품 영상과 광고',
      other: '기타',
    },
    experience: {
      title: '영상 편집에 얼마나 익숙하세요?',
      'new': '처음이에요',
      some: '몇 편 편집해 봤어요',
      professional: '직업으로 편집해요',
    },
  },
}
