/**
 * Texts for solid shapes and for giving outlines depth with extrusion and bevels. The notices
 * explain why a layer stays flat, so they end in "fica plano"; bevel_clamped is the exception,
 * where depth remains and the bevel merely narrows. The two keys for too many points and too many
 * vertices share one sentence, since the difference would not help the user. The limit of 2.000
 * letters is literal text with the Portuguese thousands separator and must follow the real limit
 * by hand.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'Uma forma sólida em uma nova faixa, acima das outras, no indicador de reprodução. Dê a ela uma superfície em Modelo 3D.',
  },
  geometry: {
    extrusionDepth: 'Profundidade da extrusão',
    extrusionBevelDepth: 'Profundidade do chanfro',
    holeBevelDepth: 'Profundidade do chanfro nos furos',
    bevelStyle: 'Estilo do chanfro',
    bevelStyles: { none: 'Nenhum', angular: 'Angular', convex: 'Convexo', concave: 'Côncavo' },
    bevelSegments: 'Segmentos do chanfro',
    sideColor: 'Cor lateral',
    bevelColor: 'Cor do chanfro',
    backColor: 'Cor de trás',
    notices: {
      too_many_points: 'Detalhado demais para extrudar: fica plano.',
      too_many_vertices: 'Detalhado demais para extrudar: fica plano.',
      outline_too_complex: 'O contorno é complexo demais para extrudar: fica plano.',
      too_many_letters: 'Mais de 2.000 letras: fica plano.',
      missing_glyphs: '{{characters}} não pode ser extrudado (sem contorno na fonte): fica plano.',
      not_outlined: 'Não foi possível ler a fonte para 3D: fica plano.',
      paint_not_extruded:
        'Traçados tracejados, aparados ou afilados e preenchimentos ou traçados extras ainda não são extrudados: fica plano.',
      bevel_clamped: 'O chanfro fica mais estreito onde o contorno é fino demais para ele.',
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
      cone: 'Cone',
    },
    cornerRadius: 'Raio do canto',
    segments: 'Segmentos',
    topRadius: 'Raio superior',
    tube: 'Tubo',
  },
}

export default { scene3d }
