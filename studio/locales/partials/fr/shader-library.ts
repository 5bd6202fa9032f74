/**
 * French wording for the built-in shader library. `section` takes an already translated category,
 * so `blurs` gives "Bibliothèque de shaders · Flous"; the underscored category key is an
 * identifier.
 */
export default {
  shaderLibrary: {
    section: 'Bibliothèque de shaders · {{category}}',
    categories: {
      textures: 'Textures',
      shapes: 'Formes',
      shape_effects: 'Effets de forme',
      adjustments: 'Réglages d’image',
      blurs: 'Flous',
      stylize: 'Stylisation',
      distortions: 'Distorsions',
      transitions: 'Transitions',
    },
    credit: 'De la bibliothèque de shaders Quobrix (MIT).',
    loadFailed: 'Impossible de charger la bibliothèque de shaders.',
    retry: 'Réessayer',
  },
}
