export const preview = {
  zoom: {
    auto: '맞춤',
    tooltip: '확대/축소: {{label}}',
    ariaLabel: '미리 보기 확대/축소: {{label}}',
  },
  motionSketch: {
    start: '모션 스케치',
    hint: '재생되는 동안 레이어를 드래그하면 움직인 경로가 기록됩니다.',
  },
  graphicParts: { typeWords: '글자' },
  blocked: {
    trackLocked: '이 레이어의 트랙이 잠겨 있습니다',
    driven: '표현식이나 연결이 이 레이어를 움직이고 있습니다',
  },
  source: {
    label: '소스 모니터',
    open: '소스 모니터에서 열기',
    range: '표시한 길이',
    insert: '재생 헤드 위치에 삽입',
    overwrite: '재생 헤드 위치에 덮어쓰기',
  },
  sourceEdit: { inserted: '삽입 편집을 적용했습니다', overwritten: '덮어쓰기 편집을 적용했습니다' },
}

export const player = {
  pause: '일시 정지',
  play: '재생',
  position: '위치',
  controls: '재생 컨트롤',
  duration: '지속 시간',
}

export default { preview, player }
