/**
 * Korean texts for the background task list: task states, actions, and notes on where a finished
 * result lands once the editor or timeline is open.
 */
export const backgroundTasks = {
  title: '백그라운드 작업',
  running: '진행 중',
  ready: '완료',
  elsewhere: '다른 프로젝트에서 완료됨',
  failed: '실패',
  cancelled: '취소됨',
  show: '보기',
  retry: '다시 시도',
  cancel: '취소',
  dismiss: '닫기',
  note: '편집기를 닫아도 작업은 계속됩니다. 결과는 다시 열었을 때 에셋에 추가됩니다.',
  landsHere: '완료되면 여기에 배치됩니다: {{label}}',
  timelineClosed: '배치하려면 해당 타임라인을 여세요.',
}

/**
 * Wrapping the const makes its name the top-level key, beside the named export.
 */
export default { backgroundTasks }
