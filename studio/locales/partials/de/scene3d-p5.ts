/**
 * Holds German texts for extruded layers and for basic 3D shapes. Seven of the eight notices end
 * in "bleibt flach" and tell why a layer gets no depth; bevel_clamped differs, since there only
 * the bevel becomes narrower. too_many_points and too_many_vertices share one text because the
 * user sees the same outcome. In too_many_letters, 2.000 uses the German thousands separator and
 * means two thousand. primitiveHint quotes the section title from scene3d-p3.ts.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'Ein Körper auf einer neuen obersten Spur, am Abspielkopf. Seine Oberfläche änderst du unter „3D-Modell“.',
  },
  geometry: {
    extrusionDepth: 'Extrusionstiefe',
    extrusionBevelDepth: 'Tiefe der Abschrägung',
    holeBevelDepth: 'Abschrägung der Löcher',
    bevelStyle: 'Art der Abschrägung',
    bevelStyles: { none: 'Keine', angular: 'Kantig', convex: 'Konvex', concave: 'Konkav' },
    bevelSegments: 'Segmente der Abschrägung',
    sideColor: 'Seitenfarbe',
    bevelColor: 'Farbe der Abschrägung',
    backColor: 'Farbe der Rückseite',
    notices: {
      too_many_points: 'Zu viele Einzelheiten zum Extrudieren: bleibt flach.',
      too_many_vertices: 'Zu viele Einzelheiten zum Extrudieren: bleibt flach.',
      outline_too_complex: 'Der Umriss ist zu komplex zum Extrudieren: bleibt flach.',
      too_many_letters: 'Über 2.000 Zeichen: bleibt flach.',
      missing_glyphs:
        '{{characters}} lässt sich nicht extrudieren (kein Umriss in der Schriftart): bleibt flach.',
      not_outlined: 'Die Schriftart konnte nicht für 3D gelesen werden: bleibt flach.',
      paint_not_extruded:
        'Gestrichelte, getrimmte oder verjüngte Konturen und weitere Füllungen oder Konturen lassen sich noch nicht extrudieren: bleibt flach.',
      bevel_clamped: 'Die Abschrägung wird schmaler, wo der Umriss zu dünn für sie ist.',
    },
  },
  primitive: {
    shape: 'Form',
    shapes: {
      box: 'Quader',
      sphere: 'Kugel',
      plane: 'Fläche',
      cylinder: 'Zylinder',
      torus: 'Torus',
      cone: 'Kegel',
    },
    cornerRadius: 'Eckenradius',
    segments: 'Segmente',
    topRadius: 'Oberer Radius',
    tube: 'Rohrdicke',
  },
}

export default { scene3d }
