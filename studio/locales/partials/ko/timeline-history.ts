/**
 * Korean text for undo and redo affected by changes in another timeline. shaders-p2 exports the
 * same strings under timelineHistory, so a rewording belongs in both.
 */
export default {
  timelineHistory: {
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
  },
}
