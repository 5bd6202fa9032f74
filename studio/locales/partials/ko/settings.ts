/**
 * Korean texts for media upkeep and its results. In partialOutcome the total comes first: total 5,
 * succeeded 3 and failed 2 read 5개 중 3개 완료. 실패: 2개. {{detail}} follows directly with no space, so
 * it must bring its own separator or be empty. In itemsUpdatedFailed, count covers the updated
 * items and failed is given separately.
 */
export default {
  settings: {
    maintenance: {
      title: '미디어 관리',
      clearCaches: '캐시 지우기',
      clearProxies: '프록시 삭제',
      regenerateThumbnails: '썸네일 다시 만들기',
      success: '{{action}}: 완료',
      partial: '{{action}}: 일부 완료',
      failure: '{{action}}: 실패',
    },
    feedback: {
      filesMissing: '다음 미디어의 파일이 없습니다: {{names}}.',
      noMediaNeededUpdating: '업데이트할 미디어가 없습니다.',
      completedForItems_one: '{{action}}: {{count}}개 완료.',
      completedForItems_other: '{{action}}: {{count}}개 완료.',
      couldntProcessItems_one: '{{action}}: {{count}}개 실패{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}}개 실패{{detail}}',
      partialOutcome: '{{action}}: {{total}}개 중 {{succeeded}}개 완료. 실패: {{failed}}개',
    },
    toasts: {
      itemsUpdated_one: '항목 {{count}}개를 업데이트했습니다',
      itemsUpdated_other: '항목 {{count}}개를 업데이트했습니다',
      itemsUpdatedFailed_one: '항목 {{count}}개를 업데이트했습니다. 실패: {{failed}}개',
      itemsUpdatedFailed_other: '항목 {{count}}개를 업데이트했습니다. 실패: {{failed}}개',
    },
  },
}
