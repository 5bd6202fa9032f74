/**
 * Korean text for searching Pexels. kinds has singular keys, video and image, unlike the separate
 * videos and photos labels.
 */
export default {
  stockBrowser: {
    search: 'Pexels 검색',
    kind: '검색 대상',
    videos: '영상',
    photos: '사진',
    kinds: {
      video: '영상',
      image: '사진',
    },
    addToTimeline: '스톡 {{kind}} {{id}} 타임라인에 추가',
    loading: '검색 중…',
    empty: '찾은 항목이 없습니다',
    error: '검색하지 못했습니다',
    more: '더 보기',
    credit: '영상과 사진 제공: Pexels',
    adding: '타임라인에 추가하는 중: {{label}}',
    added: '타임라인에 추가됨: {{label}}',
  },
}
