/**
 * Texts for solid shapes and for extruding text and shapes into depth. The keys in `notices` are
 * reason codes. All but `bevel_clamped` end with the layer staying flat; that one still extrudes,
 * only with a narrower bevel. `too_many_points` and `too_many_vertices` are two limits with one
 * text, since the difference is of no use to the user. The 2,000 letters are typed into the
 * sentence and must follow the real limit, whereas `missing_glyphs` is given the characters
 * concerned.
 */
export const scene3d = {
  create: {
    primitiveHint: 'A solid shape on a new top track, at the playhead. Give it a surface under 3D model.',
  },
  geometry: {
    extrusionDepth: 'Extrusion Depth',
    extrusionBevelDepth: 'Bevel Depth',
    holeBevelDepth: 'Hole Bevel Depth',
    bevelStyle: 'Bevel style',
    bevelStyles: { none: 'None', angular: 'Angular', convex: 'Convex', concave: 'Concave' },
    bevelSegments: 'Bevel segments',
    sideColor: 'Side color',
    bevelColor: 'Bevel color',
    backColor: 'Back color',
    notices: {
      too_many_points: 'Too detailed to extrude: it stays flat.',
      too_many_vertices: 'Too detailed to extrude: it stays flat.',
      outline_too_complex: 'Its outline is too complex to extrude: it stays flat.',
      too_many_letters: 'Over 2,000 letters: it stays flat.',
      missing_glyphs: '{{characters}} cannot be extruded (no outline in the font): it stays flat.',
      not_outlined: 'Its font could not be read for 3D: it stays flat.',
      paint_not_extruded:
        'Dashed, trimmed or tapered strokes and extra fills or strokes do not extrude yet: it stays flat.',
      bevel_clamped: 'The bevel is narrowed where the outline is too thin for it.',
    },
  },
  primitive: {
    shape: 'Shape',
    shapes: {
      box: 'Box',
      sphere: 'Sphere',
      plane: 'Plane',
      cylinder: 'Cylinder',
      torus: 'Torus',
      cone: 'Cone',
    },
    cornerRadius: 'Corner radius',
    segments: 'Segments',
    topRadius: 'Top radius',
    tube: 'Tube',
  },
}

/**
 * `create` is shared with the other 3D partials, each adding its own hints there.
 */
export default { scene3d }
