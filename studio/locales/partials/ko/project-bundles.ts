/**
 * Korean texts for opening an exported project and for exporting one. import and export are
 * reserved words but valid as property keys. In doneWithout, {{count}} is the number of files left
 * out, not the number exported.
 */
const projects = {
  import: {
    open: '내보낸 프로젝트 열기…',
    title: '내보낸 프로젝트 열기',
    hint: '미디어는 선택한 폴더에 풀립니다.',
    file: '프로젝트 파일',
    chooseFile: '파일 선택…',
    folder: '저장 위치',
    chooseFolder: '폴더 선택…',
    projectsFolder: '해당 위치의 “{{folder}}” 폴더에 넣기',
    start: '프로젝트 가져오기',
    stages: { validating: '파일 확인 중…', media: '미디어 푸는 중…', project: '프로젝트 복원 중…' },
  },
  export: {
    action: '프로젝트 내보내기…',
    running: '“{{name}}” 내보내는 중…',
    done: '“{{name}}” 프로젝트를 내보냈습니다',
    doneWithout_one: '찾을 수 없는 파일 {{count}}개를 제외하고 “{{name}}” 프로젝트를 내보냈습니다',
    doneWithout_other: '찾을 수 없는 파일 {{count}}개를 제외하고 “{{name}}” 프로젝트를 내보냈습니다',
    failed: '프로젝트를 내보내지 못했습니다',
    fileKind: 'Quobrix 프로젝트',
  },
}

export default { projects }
