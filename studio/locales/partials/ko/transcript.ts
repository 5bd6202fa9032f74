/**
 * Korean text for captions: searching, generating, selecting words and deleting them.
 * wordsSelected has the same text for _one and _other because the Korean noun doesn't change with
 * number. toastRemoved counts clips, not words, since deleting words removes pieces of the
 * timeline.
 */
export const transcript = {
  title: '캡션',
  tabLabel: '캡션',
  sourceAnalyzed: '소스 전체 분석 완료',
  detectedRange:
    '{{start}}~{{end}} 구간에서 음성이 감지되었습니다. 무음이거나 음악만 있는 구간은 제외됩니다.',
  emptySelection: '비디오나 오디오 클립을 선택하면 캡션을 편집할 수 있습니다.',
  searchPlaceholder: '캡션 검색',
  nextMatch: '다음 결과',
  previousMatch: '이전 결과',
  clearSearch: '검색 지우기',
  noTranscript: '이 클립에는 아직 캡션이 없습니다.',
  transcriptionFailed: '캡션을 생성하지 못했습니다.',
  tryAgain: '다시 시도',
  largeTurboFallback: 'Large Turbo의 메모리가 부족합니다. Whisper Small로 다시 시도하는 중…',
  generate: '캡션 생성',
  transcribing: '받아쓰는 중…',
  loading: '받아쓴 텍스트 불러오는 중…',
  wordsSelected_one: '단어 {{count}}개 선택됨',
  wordsSelected_other: '단어 {{count}}개 선택됨',
  selectHint: '단어를 클릭하면 해당 위치로 이동하고, 드래그하면 선택됩니다.',
  deleteSelection: '삭제',
  toastRemoved: '클립 {{count}}개를 제거했습니다',
  toastNothingRemoved: '제거된 항목이 없습니다',
  toastRemoveFailed: '선택한 단어를 제거하지 못했습니다',
  toastTranscribeFailed: '받아쓰지 못했습니다',
}

export default { transcript }
