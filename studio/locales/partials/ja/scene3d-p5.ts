/**
 * Japanese text for solid shapes and for extruding text and shapes into depth. Most notices
 * explain why a layer stays flat; bevel_clamped is the exception, as the layer is extruded but
 * with a narrower bevel at thin spots. The 2,000-character limit is written into too_many_letters,
 * so it must follow the real limit. primitiveHint sends the user to 3Dモデル by name, so that title
 * must match.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'いちばん上の新しいトラックの再生ヘッドの位置に立体を追加します。表面は「3Dモデル」で設定します。',
  },
  geometry: {
    extrusionDepth: '押し出す深さ',
    extrusionBevelDepth: 'ベベルの深さ',
    holeBevelDepth: '穴のベベルの深さ',
    bevelStyle: 'ベベルのスタイル',
    bevelStyles: { none: 'なし', angular: '角型', convex: '凸型', concave: '凹型' },
    bevelSegments: 'ベベルの分割数',
    sideColor: '側面のカラー',
    bevelColor: 'ベベルのカラー',
    backColor: '背面のカラー',
    notices: {
      too_many_points: '細かすぎて押し出せないため、平面のままです。',
      too_many_vertices: '細かすぎて押し出せないため、平面のままです。',
      outline_too_complex: '輪郭が複雑すぎて押し出せないため、平面のままです。',
      too_many_letters: '2,000文字を超えているため、平面のままです。',
      missing_glyphs: '{{characters}}はフォントにアウトラインがなく押し出せないため、平面のままです。',
      not_outlined: 'フォントを3D用に読み取れなかったため、平面のままです。',
      paint_not_extruded:
        '破線、トリミングやテーパーのある線、追加の塗りや線はまだ押し出せないため、平面のままです。',
      bevel_clamped: '輪郭が細い部分では、ベベルの幅を狭めています。',
    },
  },
  primitive: {
    shape: 'シェイプ',
    shapes: {
      box: '直方体',
      sphere: '球',
      plane: '平面',
      cylinder: '円柱',
      torus: 'トーラス',
      cone: '円錐',
    },
    cornerRadius: '角丸の半径',
    segments: '分割数',
    topRadius: '上面の半径',
    tube: 'チューブ',
  },
}

export default { scene3d }
