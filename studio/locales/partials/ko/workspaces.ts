/**
 * Korean text for keeping projects in the browser or in a folder, and for moving them between the
 * two. moved, someLeft and moveFailed separate a finished move, a partial one and a failed one.
 * bringAlong_one leaves out {{count}}, while the other plural pairs include it in both forms.
 * Several strings state what happens to data: clearing browser data deletes projects kept there,
 * but removing a folder from the list leaves the folder alone.
 */
export default {
  workspaces: {
    title: '프로젝트 보관 위치',
    text: '내 폴더에 두면 직접 보고, 복사하고, 백업할 수 있습니다.',
    browser: '이 브라우저',
    browserFacts_one: '프로젝트 {{count}}개. 브라우저 데이터를 지우면 삭제됩니다.',
    browserFacts_other: '프로젝트 {{count}}개. 브라우저 데이터를 지우면 삭제됩니다.',
    browserEmpty: '프로젝트 없음',
    chosen: '폴더, {{time}} 선택함',
    isOpen: '사용 중',
    choose: '폴더 선택…',
    forget: '목록에서 {{name}} 제거',
    forgetHint: '목록에서 제거합니다. 폴더는 그대로 남습니다.',
    bringAlong_one: '이 브라우저의 프로젝트도 함께 옮기기',
    bringAlong_other: '이 브라우저의 프로젝트 {{count}}개도 함께 옮기기',
    bringHere: '여기로 옮기기',
    copyHere: '폴더에서 프로젝트 복사…',
    copyHint:
      '브라우저의 Studio 프로젝트는 먼저 브라우저에서 저장할 폴더를 선택한 다음 여기에서 그 폴더를 선택하세요. 원래 프로젝트도 그대로 남습니다.',
    noneInFolder: '“{{name}}”에 브라우저의 Studio 프로젝트가 없습니다.',
    moving: '프로젝트를 옮기는 중',
    moved_one: '프로젝트 {{count}}개를 “{{name}}” 폴더로 옮겼습니다',
    moved_other: '프로젝트 {{count}}개를 “{{name}}” 폴더로 옮겼습니다',
    someLeft_one: '프로젝트 {{count}}개가 아직 이 브라우저에 있습니다',
    someLeft_other: '프로젝트 {{count}}개가 아직 이 브라우저에 있습니다',
    moveFailed: '프로젝트가 아직 이 브라우저에 있습니다',
    otherVersion: '폴더에 이미 다른 버전이 있습니다. 둘 다 열어 보고 필요한 것을 남기세요.',
    refused:
      'Studio가 “{{name}}” 폴더를 사용할 수 없습니다. 폴더를 다시 선택해 액세스를 허용하거나 다른 폴더를 선택하세요.',
    noFolders:
      '이 브라우저는 폴더를 열 수 없어 프로젝트가 브라우저 자체 저장소에 남습니다. Chrome이나 Edge에서는 내 폴더에 둘 수 있습니다.',
    accessLost: {
      title: 'Studio가 더 이상 “{{name}}” 폴더를 사용할 수 없습니다',
      text: '다시 허용할 때까지 아무것도 저장할 수 없습니다.',
    },
  },
}
