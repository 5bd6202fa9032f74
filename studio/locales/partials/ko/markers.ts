/**
 * Korean texts for timeline markers and the triggers attached to them. A marker can hold a note, a
 * length and several triggers, which move along with it. kind names what a trigger does, and tier
 * ranks its emphasis from primary as first to accent as third.
 */
export const timeline = {
  markers: {
    title: '마커',
    add: '마커 추가',
    addOnClip: '클립에 마커 추가',
    previous: '이전 마커',
    next: '다음 마커',
    edit: '마커 편집',
    empty: '아직 마커가 없습니다. 마커를 추가해 순간을 메모하거나 그 지점에서 동작을 시작하세요.',
    onClip: '클립 위',
    noClip: '이 마커 아래에 클립이 없습니다',
    triggerCount_one: '트리거 {{count}}개',
    triggerCount_other: '트리거 {{count}}개',
    note: '메모',
    notePlaceholder: '여기서 무슨 일이 일어나나요?',
    length: '길이',
    seconds: '초',
    triggers: '트리거',
    noTriggers: '여기서 시작되는 동작이 아직 없습니다. 트리거는 마커와 함께 이동합니다.',
    addTrigger: '트리거 추가',
    removeTrigger: '트리거 제거',
    does: '동작',
    layer: '레이어',
    noLayers: '사용할 수 있는 레이어가 없습니다',
    missingLayer: '삭제된 레이어입니다',
    scale: '스케일',
    sceneTime: '장면 내 시간',
    beatName: '비트',
    beatPlaceholder: '장면 타임라인의 레이블 또는 원하는 이름',
    tierLabel: '강조',
    tier: { primary: '1순위', secondary: '2순위', accent: '3순위' },
    kind: {
      beat: '장면의 비트 시작',
      zoom: '확대',
      emphasis: '단어 강조',
      cut: '컷 유지',
      accent: '소리 재생',
    },
  },
}

/**
 * Shortcut names for two marker commands, nested under the same settings.hotkeys path that
 * editor-shell.ts fills with other keys.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: { addClipMarker: '재생 헤드 위치의 클립에 마커 추가', removeMarker: '마커 제거' },
    },
  },
}

/**
 * Bars and beats are separate: one option marks each measure, the other each beat within it.
 */
export const editor = { audioAnalysis: { markBars: '마디에 마커 표시', markBeats: '박자에 마커 표시' } }

export default { timeline, projects, editor }
