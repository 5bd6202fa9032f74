/**
 * Korean texts for the preview area and the tools that work directly on the picture: masks and
 * paths, warps, puppet pins, captions and the source monitor. Several entries explain a refusal
 * along with the way out. path.topology says an animated path lets its points move but not be
 * added or removed, and path.frame asks for a playhead position inside the clip and clear of
 * transitions. meshWarp.point names a grid point by row, then column, so row 2 and column 3 read
 * 2행 3열.
 */
export default {
  preview: {
    behind: '화면을 불러오는 중',
    zoom: {
      auto: '맞춤',
      tooltip: '확대/축소: {{label}}',
      ariaLabel: '미리 보기 확대/축소: {{label}}',
    },
    liquify: {
      brush: '픽셀 유동화 브러시',
      full: '이 효과에는 획을 더 추가할 수 없습니다. 계속하려면 Liquify를 하나 더 추가하세요.',
    },
    meshWarp: {
      point: '{{row}}행 {{column}}열',
    },
    motionSketch: {
      separated: 'X와 Y에 각각 키프레임이 있습니다. 경로를 기록하려면 지우세요.',
      tooShort: '기록된 내용이 없습니다. 재생되는 동안 계속 드래그하세요.',
      start: '모션 스케치',
      hint: '재생되는 동안 레이어를 드래그하면 움직인 경로가 기록됩니다.',
    },
    graphicParts: {
      typeWords: '글자',
      leave: '부분 편집 끝내기',
    },
    captions: {
      safeTop: '안전 영역 위',
      safeBottom: '안전 영역 아래',
      applyToProject: '프로젝트 전체에 위치 적용',
      applyToProjectLabel: '자막 위치를 프로젝트 전체에 적용',
    },
    motionPath: {
      key: '{{frame}}프레임의 위치',
      tangent: '{{frame}}프레임의 곡선',
    },
    path: {
      edit: '패스의 점',
      draw: '도형 그리기',
      drawHint: '클릭하여 점을 찍으세요. 첫 점을 클릭하면 도형이 닫힙니다.',
      topology: '패스에 애니메이션이 있어 점을 옮길 수는 있지만 추가하거나 제거할 수는 없습니다.',
      frame:
        '패스에 애니메이션이 있고 여기에는 키프레임을 넣을 수 없습니다. 재생 헤드를 클립 안에서 전환이 없는 곳으로 옮기세요.',
    },
    pointOfInterest: '관심 지점',
    puppet: {
      addPin: '핀 추가',
      pin: '핀 {{number}}',
    },
    effectWindow: {
      center: '창의 가운데',
      rotation: '창 회전',
      east: '오른쪽 가장자리',
      west: '왼쪽 가장자리',
      north: '위쪽 가장자리',
      south: '아래쪽 가장자리',
    },
    trim: {
      in: '인',
      out: '아웃',
    },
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
    sourceEdit: {
      inserted: '삽입 편집을 적용했습니다',
      overwritten: '덮어쓰기 편집을 적용했습니다',
    },
    scopes: {
      title: '스코프',
      close: '스코프 닫기',
    },
  },
}
