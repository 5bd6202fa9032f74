/**
 * Korean text for reloading into a new version and for update progress. readyVersion names
 * {{version}}; ready says the same when no number is given.
 */
export default {
  appShell: {
    newVersionAvailable: 'Quobrix Studio의 새 버전이 있습니다.',
    saveAndReload: '저장하고 새로고침',
    reloadWithoutSaving: '저장하지 않고 새로고침',
    update: {
      checking: '업데이트 확인 중…',
      downloading: '업데이트를 다운로드하고 있습니다. 계속 작업할 수 있습니다.',
      readyVersion: '버전 {{version}} 다운로드가 완료되었습니다. 설치하려면 다시 시작하세요.',
      ready: '업데이트 다운로드가 완료되었습니다. 설치하려면 다시 시작하세요.',
      upToDate: '최신 상태입니다. 확인: {{time}}',
      automatic: '업데이트를 자동으로 확인합니다.',
      off: '자동 업데이트가 꺼져 있습니다.',
      restart: '다시 시작하여 업데이트',
    },
  },
}
