/**
 * Korean texts for searching scenes by word or by meaning. signals and hints share the same five
 * keys, so a new kind of match needs an entry in both. noCaptionsPrefix and noCaptionsSuffix are
 * two halves of one sentence that needs an item name between them, which analyze.title would fit.
 * The reanalyzing text needs its <strong> pair kept around {{label}}.
 */
export default {
  sceneBrowser: {
    open: '장면 검색',
    close: '에셋으로 돌아가기',
    results: '장면',
    swatch: '이 색의 장면',
    mode: {
      label: '검색 기준',
      keyword: '단어',
      semantic: '의미',
    },
    signals: {
      keyword: '단어',
      text: '의미',
      visual: '화면',
      palette: '색상',
      top: '최고',
    },
    hints: {
      keyword: '설명에 이 단어가 있습니다',
      text: '설명의 뜻이 비슷합니다',
      visual: '화면이 비슷합니다',
      palette: '화면에 이 색이 있습니다',
      top: '가장 잘 맞는 결과',
    },
    banners: {
      downloadingSemanticModel: '검색 모델 다운로드 중…',
      indexingCaptions: '캡션 색인 생성 중 · {{current}}/{{total}}',
      reanalyzing: '<strong>{{label}}</strong> 다시 분석 중…',
    },
    counts: {
      clip_one: '클립 {{count}}개',
      clip_other: '클립 {{count}}개',
    },
    scope: {
      scopedTo: '“{{name}}”에서 검색 중',
      scopedToAll: '모든 미디어에서 검색 중',
      allMedia: '모든 미디어',
    },
    view: {
      list: '목록',
      grid: '격자',
    },
    empty: {
      noMatchesTitle: '일치하는 장면이 없습니다',
      noMatchesPrefix: '다른 단어로 검색하거나 검색 범위를 바꿔 보세요:',
      noCaptionsTitle: '아직 검색할 장면이 없습니다',
      noCaptionsPrefix: '클립에서',
      noCaptionsSuffix: '항목을 선택하면 담긴 내용을 설명해 줍니다.',
    },
    analyze: {
      title: 'AI로 내용 설명',
    },
  },
}
