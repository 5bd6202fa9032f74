/**
 * Korean texts for extruding text and shapes and for the basic solids. Most notices explain why a
 * layer stays flat; bevel_clamped is the exception, reporting a narrower bevel where the outline
 * is thin. too_many_points and too_many_vertices are separate causes with one shared wording. The
 * limit of 2,000 letters is written into the text, so it has to follow the real limit if that
 * changes.
 */
export const scene3d = {
  create: {
    primitiveHint:
      '맨 위 새 트랙의 재생 헤드 위치에 입체 도형을 추가합니다. 표면은 ‘3D 모델’에서 설정합니다.',
  },
  geometry: {
    extrusionDepth: '돌출 깊이',
    extrusionBevelDepth: '베벨 깊이',
    holeBevelDepth: '구멍 베벨 깊이',
    bevelStyle: '베벨 스타일',
    bevelStyles: { none: '없음', angular: '각진 모양', convex: '볼록', concave: '오목' },
    bevelSegments: '베벨 세그먼트',
    sideColor: '옆면 색상',
    bevelColor: '베벨 색상',
    backColor: '뒷면 색상',
    notices: {
      too_many_points: '너무 세밀해서 돌출할 수 없어 평면으로 유지됩니다.',
      too_many_vertices: '너무 세밀해서 돌출할 수 없어 평면으로 유지됩니다.',
      outline_too_complex: '윤곽선이 너무 복잡해서 돌출할 수 없어 평면으로 유지됩니다.',
      too_many_letters: '2,000자가 넘어 평면으로 유지됩니다.',
      missing_glyphs:
        '글꼴에 윤곽선이 없어 돌출할 수 없는 글자가 있습니다({{characters}}). 평면으로 유지됩니다.',
      not_outlined: '글꼴을 3D용으로 읽을 수 없어 평면으로 유지됩니다.',
      paint_not_extruded:
        '점선, 트림되거나 테이퍼가 적용된 획, 추가된 칠이나 획은 아직 돌출할 수 없어 평면으로 유지됩니다.',
      bevel_clamped: '윤곽선이 너무 얇은 부분에서는 베벨 폭이 줄어듭니다.',
    },
  },
  primitive: {
    shape: '도형',
    shapes: {
      box: '상자',
      sphere: '구',
      plane: '평면',
      cylinder: '원기둥',
      torus: '토러스',
      cone: '원뿔',
    },
    cornerRadius: '모퉁이 반경',
    segments: '세그먼트',
    topRadius: '윗면 반경',
    tube: '튜브',
  },
}

/**
 * Holds the create, geometry and primitive groups under scene3d.
 */
export default { scene3d }
