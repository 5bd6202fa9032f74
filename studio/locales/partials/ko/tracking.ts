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
  clipGone: '추적하는 동안 클립이 제거되거나 잠겼습니다.',
  stopFollowing: '따라가기 중지',
  bakeFollow: '따라가기를 키프레임으로 변환',
  kinds: {
    point: '지점',
    plane: '평면',
    object: '개체',
    face: '얼굴',
    hand: '손',
  },
}

export default { tracking }
