/**
 * Korean text for editing shaders and for undo and redo that reach across timelines, exported both
 * by name and as one default object. Under status, tooSlow and heavy both take {{ms}}, the cost
 * per frame.
 */
export const shaderEditor = {
  newShader: '새 셰이더',
  editShader: '셰이더 편집',
  library: { duplicate: '이 프로젝트로 복사' },
  field: {
    name: '코드 내 이름',
    label: '레이블',
    labelPlaceholder: '코드와 동일',
    description: '설명',
    options: '옵션',
  },
  issues: '문제',
  status: {
    compiling: '컴파일 중…',
    errors_one: '오류 {{count}}개',
    errors_other: '오류 {{count}}개',
    quarantined: '중지됨: 그래픽 카드를 지연시켰습니다',
    off: '꺼짐',
    tooSlow: '너무 느림: 프레임당 약 {{ms}}ms',
    heavy: '무거움: 프레임당 약 {{ms}}ms',
    ready: '준비됨',
  },
  uses: { inComposition: '다른 타임라인' },
}

/**
 * The Refused strings name {{timeline}} twice, as the place of the later change and as the place
 * to undo first.
 */
export const timelineHistory = {
  undoRefused:
    '여기까지만 실행 취소할 수 있습니다. 이 단계 이후 {{timeline}}에서 변경한 내용이 이 타임라인에도 반영되었습니다. 먼저 {{timeline}}에서 실행 취소하세요.',
  redoRefused:
    '여기까지만 다시 실행할 수 있습니다. 이 단계를 취소한 후 {{timeline}}에서 변경한 내용이 이 타임라인에도 반영되었습니다. 먼저 {{timeline}}에서 실행 취소하세요.',
  undoOver:
    '실행 취소했습니다. 이후 {{timeline}}에서 변경한 내용은 그곳에서 더 이상 취소할 수 없어 여기서 함께 취소했습니다.',
  redoOver:
    '다시 실행했습니다. 이 단계를 취소한 후 {{timeline}}에서 변경한 내용은 그곳에서 더 이상 취소할 수 없으며, 이 단계로 대체됩니다.',
  mainTimeline: '메인 타임라인',
  anotherTimeline: '삭제된 타임라인',
}

export default { shaderEditor, timelineHistory }
