/**
 * Words 3D primitives and the extrusion of text and shapes, including notices about outlines that
 * can't be fully extruded. The notice keys are snake_case codes and must match exactly for a
 * message to be found. Every notice except `bevel_clamped` ends by saying the layer stays flat;
 * that one reports a bevel narrowed where the outline is thin. `too_many_points` and
 * `too_many_vertices` share one text because the user sees the same result. The limit of 2000
 * letters is plain text, so it doesn't follow a changed limit by itself.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'Una forma sólida en una pista nueva, encima de las demás, en el cabezal. Dale una superficie en Modelo 3D.',
  },
  geometry: {
    extrusionDepth: 'Profundidad de extrusión',
    extrusionBevelDepth: 'Profundidad del bisel',
    holeBevelDepth: 'Profundidad del bisel en huecos',
    bevelStyle: 'Estilo de bisel',
    bevelStyles: { none: 'Ninguno', angular: 'Angular', convex: 'Convexo', concave: 'Cóncavo' },
    bevelSegments: 'Segmentos del bisel',
    sideColor: 'Color lateral',
    bevelColor: 'Color del bisel',
    backColor: 'Color posterior',
    notices: {
      too_many_points: 'Demasiado detalle para extruir: queda plano.',
      too_many_vertices: 'Demasiado detalle para extruir: queda plano.',
      outline_too_complex: 'Su contorno es demasiado complejo para extruir: queda plano.',
      too_many_letters: 'Más de 2000 letras: queda plano.',
      missing_glyphs: '{{characters}} no se puede extruir (no tiene contorno en la fuente): queda plano.',
      not_outlined: 'No se pudo leer su fuente para 3D: queda plano.',
      paint_not_extruded:
        'Los trazos discontinuos, recortados o afilados y los rellenos o trazos adicionales aún no se extruyen: queda plano.',
      bevel_clamped: 'El bisel se estrecha donde el contorno es demasiado fino.',
    },
  },
  primitive: {
    shape: 'Forma',
    shapes: {
      box: 'Cubo',
      sphere: 'Esfera',
      plane: 'Plano',
      cylinder: 'Cilindro',
      torus: 'Toro',
      cone: 'Cono',
    },
    cornerRadius: 'Radio de esquina',
    segments: 'Segmentos',
    topRadius: 'Radio superior',
    tube: 'Tubo',
  },
}

export default { scene3d }
