/**
 * Korean messages for failures in saving, opening a project and copying an export, each saying
 * what went wrong.
 */
const editor = {
  saveState: {
    storageFull:
      '남은 공간이 없습니다. 디스크 공간을 확보하거나 어떤 프로젝트에서도 쓰지 않는 미디어를 삭제하세요.',
  },
}

const app = {
  notices: '알림',
  routeError: {
    causeDamaged:
      '이 프로젝트의 파일이 손상되어 읽을 수 없습니다. 백업에서 복원하거나 프로젝트를 휴지통으로 옮기세요.',
  },
}

/**
 * export is a reserved word: it can be a property key but not a const name, so it is written
 * inline.
 */
export default { editor, app, export: { dialog: { copyFailed: '사본을 저장하지 못했습니다' } } }
