/**
 * Simplified Chinese text for extruding text and shapes and for basic 3D solids. Seven of the
 * notices explain why something stays flat; bevel_clamped alone reports a bevel that was narrowed.
 * The 2,000-character limit is typed into its message, so it does not follow a changed limit.
 * Notice keys are snake_case identifiers and must stay unchanged.
 */
export const scene3d = {
  create: {
    primitiveHint: '在播放头处新的顶部轨道上添加一个立体形状。可在“3D 模型”中设置其表面。',
  },
  geometry: {
    extrusionDepth: '挤出深度',
    extrusionBevelDepth: '斜面深度',
    holeBevelDepth: '孔洞斜面深度',
    bevelStyle: '斜面样式',
    bevelStyles: { none: '无', angular: '尖角', convex: '凸面', concave: '凹面' },
    bevelSegments: '斜面分段',
    sideColor: '侧面颜色',
    bevelColor: '斜面颜色',
    backColor: '背面颜色',
    notices: {
      too_many_points: '细节过多，无法挤出：保持平面。',
      too_many_vertices: '细节过多，无法挤出：保持平面。',
      outline_too_complex: '轮廓过于复杂，无法挤出：保持平面。',
      too_many_letters: '超过 2,000 个字符：保持平面。',
      missing_glyphs: '{{characters}} 无法挤出（字体中没有轮廓）：保持平面。',
      not_outlined: '无法读取其字体来制作 3D：保持平面。',
      paint_not_extruded: '虚线、修剪或锥化的描边以及额外的填充或描边暂不支持挤出：保持平面。',
      bevel_clamped: '在轮廓过细的地方，斜面会自动收窄。',
    },
  },
  primitive: {
    shape: '形状',
    shapes: {
      box: '立方体',
      sphere: '球体',
      plane: '平面',
      cylinder: '圆柱体',
      torus: '圆环',
      cone: '圆锥体',
    },
    cornerRadius: '圆角半径',
    segments: '分段',
    topRadius: '顶部半径',
    tube: '管径',
  },
}

export default { scene3d }
