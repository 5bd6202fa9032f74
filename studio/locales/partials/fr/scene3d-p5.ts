/**
 * Holds the French wording for 3D solids and for extruding text and shapes, with the reasons an
 * extrusion is refused or limited. The `notices` keys are result codes in snake case and must
 * match exactly. Seven of the eight say the element stays flat; `bevel_clamped` differs, since the
 * element is still extruded and just its bevel shrinks where the outline is thin. Too many points
 * and too many vertices are separate codes with one shared sentence. The limit of 2 000 letters is
 * part of the text and does not follow a parameter.
 */
export const scene3d = {
  create: {
    primitiveHint:
      'Un solide sur une nouvelle piste au sommet, à la tête de lecture. Définissez sa surface dans Modèle 3D.',
  },
  geometry: {
    extrusionDepth: 'Profondeur d’extrusion',
    extrusionBevelDepth: 'Profondeur du biseau',
    holeBevelDepth: 'Profondeur du biseau des trous',
    bevelStyle: 'Style de biseau',
    bevelStyles: { none: 'Aucun', angular: 'Angulaire', convex: 'Convexe', concave: 'Concave' },
    bevelSegments: 'Segments du biseau',
    sideColor: 'Couleur des côtés',
    bevelColor: 'Couleur du biseau',
    backColor: 'Couleur de la face arrière',
    notices: {
      too_many_points: 'Trop de détails à extruder : l’élément reste plat.',
      too_many_vertices: 'Trop de détails à extruder : l’élément reste plat.',
      outline_too_complex: 'Son contour est trop complexe à extruder : l’élément reste plat.',
      too_many_letters: 'Plus de 2 000 lettres : l’élément reste plat.',
      missing_glyphs:
        'Impossible d’extruder {{characters}} (pas de contour dans la police) : l’élément reste plat.',
      not_outlined: 'Sa police n’a pas pu être lue pour la 3D : l’élément reste plat.',
      paint_not_extruded:
        'Les contours pointillés, réduits ou effilés et les remplissages ou contours supplémentaires ne s’extrudent pas encore : l’élément reste plat.',
      bevel_clamped: 'Le biseau est réduit là où le contour est trop fin.',
    },
  },
  primitive: {
    shape: 'Forme',
    shapes: {
      box: 'Cube',
      sphere: 'Sphère',
      plane: 'Plan',
      cylinder: 'Cylindre',
      torus: 'Tore',
      cone: 'Cône',
    },
    cornerRadius: 'Rayon des angles',
    segments: 'Segments',
    topRadius: 'Rayon supérieur',
    tube: 'Tube',
  },
}

/**
 * Adds `geometry` and `primitive` to the shared `scene3d` branch, and one more hint to its
 * `create`.
 */
export default { scene3d }
