/**
 * Turkish texts for solid shapes and for giving text and shapes depth with bevels. The keys in
 * notices are reason codes, and each text tells the user what happens: the layer stays flat,
 * except for bevel_clamped, where the bevel merely gets narrower. Too many points and too many
 * vertices share one wording. In "2.000" the dot is the Turkish thousands separator, so it means
 * two thousand, not two. The missing_glyphs text lists the characters that have no outline in the
 * font.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'En üstte yeni bir izde, oynatma kafasında katı bir şekil. Yüzeyini 3B model bölümünde ayarlayın.',
  },
  geometry: {
    extrusionDepth: 'Ekstrüzyon derinliği',
    extrusionBevelDepth: 'Pah derinliği',
    holeBevelDepth: 'Delik pahı derinliği',
    bevelStyle: 'Pah stili',
    bevelStyles: { none: 'Yok', angular: 'Köşeli', convex: 'Dışbükey', concave: 'İçbükey' },
    bevelSegments: 'Pah bölümleri',
    sideColor: 'Yan renk',
    bevelColor: 'Pah rengi',
    backColor: 'Arka renk',
    notices: {
      too_many_points: 'Ekstrüzyon için fazla ayrıntılı: düz kalır.',
      too_many_vertices: 'Ekstrüzyon için fazla ayrıntılı: düz kalır.',
      outline_too_complex: 'Dış çizgisi ekstrüzyon için fazla karmaşık: düz kalır.',
      too_many_letters: '2.000’den fazla harf: düz kalır.',
      missing_glyphs: 'Şunlara derinlik verilemiyor: {{characters}} (yazı tipinde dış çizgi yok). Düz kalır.',
      not_outlined: 'Yazı tipi 3B için okunamadı: düz kalır.',
      paint_not_extruded:
        'Kesikli, kırpılmış veya sivriltilmiş konturlara ve ek dolgu ya da konturlara henüz derinlik verilemiyor: düz kalır.',
      bevel_clamped: 'Dış çizginin çok ince olduğu yerde pah daraltılır.',
    },
  },
  primitive: {
    shape: 'Şekil',
    shapes: {
      box: 'Kutu',
      sphere: 'Küre',
      plane: 'Düzlem',
      cylinder: 'Silindir',
      torus: 'Simit',
      cone: 'Koni',
    },
    cornerRadius: 'Köşe yarıçapı',
    segments: 'Bölümler',
    topRadius: 'Üst yarıçap',
    tube: 'Boru',
  },
}

export default { scene3d }
