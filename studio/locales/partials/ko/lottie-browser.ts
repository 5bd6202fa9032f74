/**
 * Korean texts for browsing and importing Lottie animations. ofTotal starts with a slash because
 * it follows the page number, and attributionNote needs its <license> pair for the linked words.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: '애니메이션 검색',
    categories: {
      featured: '추천',
      popular: '인기',
      recent: '최신',
    },
    addToMedia: '에셋에 추가',
    added: '추가됨',
    importFailed: '가져오지 못했습니다. 클릭하여 다시 시도하세요.',
    by: '제작: {{author}}',
    empty: '일치하는 애니메이션이 없습니다',
    error: '애니메이션을 불러오지 못했습니다',
    retry: '다시 시도',
    previous: '이전 페이지',
    next: '다음 페이지',
    goToPage: '페이지',
    ofTotal: '/ {{total}}',
    attributionNote:
      'LottieFiles의 무료 애니메이션입니다(<license>Lottie Simple License</license>). 게시할 때 제작자를 표기해 주세요.',
  },
}
