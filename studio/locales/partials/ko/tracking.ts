/**
 * Korean text for motion tracking, steadying and reframing, with history labels beside it. Each of
 * the three has its own task string that puts {{name}} into the progress message.
 */
const tracking = {
  title: '모션 추적',
  point: '지점…',
  object: '개체…',
  cutOut: '오려낸 부분',
  remove: '{{name}} 제거',
  drawBox: '추적할 대상을 드래그해 상자로 감싸세요',
  task: '{{name}} 추적 중',
  done: '{{name}} 추적 완료',
  doneHint: '타이틀이나 다른 레이어의 메뉴에서 따라가게 할 수 있습니다.',
  clipChanged: '그사이 클립이 변경되거나 제거되거나 잠겼습니다. 다시 시도하세요.',
  stopFollowing: '따라가기 중지',
  bakeFollow: '따라가기를 키프레임으로 변환',
  noScenes: '장면 전환을 찾지 못했습니다',
  steady: {
    title: '손떨림 보정',
    start: '보정하기',
    measuring: '카메라 움직임 분석 중…',
    task: '{{name}} 손떨림 보정 중',
    strength: '강도',
    mode: { title: '카메라', smooth: '부드러운 움직임', locked: '움직임 없음' },
    crop: { title: '가장자리', auto: '숨김', none: '표시' },
    remove: '손떨림 보정 제거',
    solved: '이 클립의 카메라에 맞춰 배치한 레이어가 보정 전 영상에 맞춰져 있습니다.',
  },
  reframe: {
    title: '캔버스에 맞게 리프레임',
    center: '가운데 유지',
    faces: '얼굴을 화면 안에 유지',
    track: '{{name}} 화면 안에 유지',
    clicks: '클릭한 곳 확대',
    task: '{{name}} 리프레임 중',
  },
  kinds: {
    point: '지점',
    plane: '평면',
    object: '개체',
    face: '얼굴',
    hand: '손',
  },
}

/**
 * The capitalised keys are identifiers and must stay exactly as written; only the values are
 * translated.
 */
const history = {
  STABILIZE_CLIP: '클립 손떨림 보정',
  REFRAME_CLIP: '클립 리프레임',
  ZOOM_ON_CURSOR: '커서 확대',
}

/**
 * Strings are reached through the property names here, for example tracking.steady.title.
 */
export default { tracking, history }
