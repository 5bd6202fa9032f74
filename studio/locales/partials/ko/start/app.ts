/**
 * Korean text for app-wide notices, page errors, error boundaries, and failed saves or copies. The
 * cause strings under routeError explain why a project or its workspace folder can't be used, and
 * most add a way out: causeDamaged points to a backup or the trash, causePermission to
 * reconnecting, causeUnsupported to a local disk. Both not-found descriptions reassure the user
 * that projects are still there. copyDone needs {{folder}} as well as {{name}}, while copyRunning
 * needs only {{name}}.
 */
export default {
  app: {
    notices: '알림',
    routeError: {
      causeDamaged:
        '이 프로젝트의 파일이 손상되어 읽을 수 없습니다. 백업에서 복원하거나 프로젝트를 휴지통으로 옮기세요.',
      title: '문제가 발생했습니다',
      description: 'Quobrix Studio가 이 페이지를 끝까지 불러오지 못했습니다.',
      projectNotFoundTitle: '프로젝트를 찾을 수 없습니다',
      projectNotFoundDescription:
        '이동되거나 삭제되었을 수 있고, 링크가 오래되었을 수도 있습니다. 작업 공간의 다른 프로젝트는 그대로 있습니다.',
      pageNotFoundTitle: '이 페이지는 없습니다',
      pageNotFoundDescription:
        '주소를 잘못 입력했거나 오래된 링크일 수 있습니다. 프로젝트는 그대로 있습니다.',
      backToProjects: '프로젝트로 돌아가기',
      supportHint: '도움이 필요하면 오류 세부 정보를 복사해 개발자에게 보내 주세요.',
      copyDetails: '오류 세부 정보 복사',
      detailsCopied: '오류 세부 정보를 복사했습니다',
      copyFailed: '오류 세부 정보를 복사하지 못했습니다',
      causePermission:
        'Quobrix Studio가 작업 공간 폴더를 사용할 권한을 잃었습니다. 다시 연결하거나 다른 폴더를 선택하세요.',
      causeMissing:
        '작업 공간 폴더를 찾을 수 없습니다. 이동되었거나 이름이 바뀌었거나 삭제되었을 수 있습니다.',
      causeUnsupported:
        '작업 공간 폴더가 있는 드라이브가 Quobrix Studio에 필요한 기능을 모두 지원하지 않습니다. 클라우드 동기화 폴더나 네트워크 폴더에서 흔히 발생합니다. 로컬 디스크의 폴더를 사용하면 대부분 해결됩니다.',
    },
    errorBoundary: {
      appError: 'Quobrix Studio에 문제가 발생했습니다',
      featureError: '여기서 문제가 발생했습니다',
      componentError: '이 부분을 표시하지 못했습니다',
      unexpectedError: '예기치 않은 오류가 발생했습니다.',
      tryAgain: '다시 시도',
      reloadPage: '페이지 새로고침',
    },
    projectSaveFailed: '프로젝트를 저장하지 못했습니다',
    storageFull:
      '남은 공간이 없습니다. 디스크 공간을 확보하거나 어떤 프로젝트에서도 쓰지 않는 미디어를 삭제하세요.',
    copyRunning: '“{{name}}” 복사하는 중…',
    copyDone: '“{{folder}}” 폴더에 “{{name}}” 파일을 저장했습니다',
    copyFailed: '사본을 저장하지 못했습니다',
  },
}
