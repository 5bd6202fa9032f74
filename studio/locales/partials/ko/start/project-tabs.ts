/**
 * Korean text for project tabs and the prompt before leaving one. Under leave, the sequence
 * strings replace title and confirm when switching sequences, and assistant warns that leaving
 * stops the current request.
 */
export default {
  projectTabs: {
    label: '열린 프로젝트',
    home: '홈',
    newProject: '새 프로젝트',
    rename: '프로젝트 이름 바꾸기',
    closeTab: '탭 닫기',
    closeOthers: '다른 탭 닫기',
    closeRight: '오른쪽 탭 닫기',
    reopen: '닫은 탭 다시 열기',
    openFailed: '이 프로젝트를 열지 못했습니다',
    saveFailed: '“{{name}}” 프로젝트를 저장하지 못했습니다',
    leave: {
      title: '지금 이 프로젝트에서 나갈까요?',
      sequenceTitle: '지금 시퀀스를 전환할까요?',
      saved: '어느 쪽이든 편집 내용은 저장됩니다.',
      stay: '여기 있기',
      confirm: '나가기',
      sequenceConfirm: '전환하기',
      assistant: {
        title: '어시스턴트가 아직 작업 중입니다',
        description: '나가면 현재 요청이 중단됩니다. 대화는 유지됩니다.',
      },
    },
  },
}
