/**
 * Korean texts for the parts around the editor: keyboard shortcuts, task notices, the empty
 * project, 3D scene settings, media upkeep and the player. Each const holds just a slice of its
 * area, and the default export gathers them under their own names.
 */
const account = { tabs: { keyboard: '키보드' } }

/**
 * 을(를) and 은(는) print both particle forms, since the correct one depends on whether the inserted
 * name or key ends in a consonant. In taken, {{keys}} is the pressed combination and {{name}} the
 * command that already holds it.
 */
const projects = {
  settings: {
    hotkeys: {
      search: '명령과 키 검색',
      import: '프리셋 가져오기…',
      importFailed: '‘{{name}}’을(를) 가져올 수 없습니다',
      importFailedHint: 'JSON 형식의 키보드 단축키 파일을 선택하세요.',
      resetAll: '모두 재설정',
      groups: '그룹',
      all: '모든 명령',
      noMatches: '일치하는 명령이 없습니다.',
      pressKey: '새 키를 누르세요…',
      reset: '{{name}} 재설정',
      clear: '{{name}}의 키 제거',
      taken: '{{keys}}은(는) 이미 ‘{{name}}’에 쓰이고 있습니다.',
      replace: '바꾸기',
      keyboardHint: '키를 누르면 해당 명령을 찾고, 보조 키를 누르면 함께 눌렀을 때의 동작을 볼 수 있습니다.',
      sections: {
        project: '프로젝트',
        view: '보기',
        playback: '재생',
        tools: '도구와 타임라인',
        editing: '편집',
        markers: '마커와 범위',
        keyframes: '키프레임',
      },
    },
  },
}

/**
 * neverReached tells the user that nothing was charged, so it fits just those jobs that failed
 * before reaching the service. readyNotAdded covers a result that finished but could not be
 * placed.
 */
const backgroundTasks = {
  neverReached: '이 작업은 Quobrix에 도달하지 않아 요금이 청구되지 않았습니다.',
  readyTitle: '{{title}} 준비 완료',
  readyNotAdded: '{{title}}이(가) 준비되었지만 추가할 수 없습니다',
  keepsTrying: '이 프로젝트가 열려 있는 동안 Quobrix가 계속 시도합니다.',
  openProject: '추가하려면 해당 프로젝트를 여세요.',
  savedToAssets: '이 프로젝트의 에셋에 저장했습니다.',
}

/**
 * Tone mapping names such as ACES and AgX stay untranslated because they are the established names
 * of those curves.
 */
const editor = {
  emptyProject: { title: '편집 시작', addMedia: '미디어 추가', addText: '텍스트 추가' },
  panels: { layers: '레이어' },
  layerTree: { empty: '아직 레이어가 없습니다.' },
  canvasPanel: {
    controls: '컨트롤',
    renameControl: '{{name}} 이름 변경',
    scene3d: {
      title: '3D 장면',
      exposure: '노출',
      toneMapping: { title: '톤 매핑', none: '없음', aces: 'ACES', agx: 'AgX', neutral: '뉴트럴' },
      defaultLighting: { title: '조명', studio: '스튜디오', none: '없음' },
      shadowQuality: { title: '그림자', low: '낮음', medium: '중간', high: '높음' },
      bloom: {
        title: '블룸',
        hint: '장면의 밝은 부분이 빛납니다.',
        intensity: '강도',
        threshold: '임계값',
        radius: '반경',
      },
      ambientOcclusion: {
        title: '오클루전',
        hint: '모서리와 사물이 맞닿는 곳이 어두워집니다.',
        intensity: '강도',
        radius: '반경',
      },
    },
  },
}

/**
 * The outcome texts take the finished action's label as {{action}}. The settings.maintenance path
 * also appears in settings.ts with the same wording, so edit both.
 */
const settings = {
  maintenance: {
    title: '미디어 관리',
    clearCaches: '캐시 지우기',
    clearProxies: '프록시 삭제',
    regenerateThumbnails: '썸네일 다시 만들기',
    success: '{{action}}: 완료',
    partial: '{{action}}: 일부 완료',
    failure: '{{action}}: 실패',
  },
}

/**
 * player.outputLevel is also defined in player.ts with the same text.
 */
const player = { outputLevel: '출력 레벨' }

const timeline = { trackHeader: { level: '레벨', resetWidth: '너비 재설정' } }

/**
 * A new const has to be listed here, or its texts are not exported.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }
