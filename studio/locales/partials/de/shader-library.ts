/**
 * Supplies the German texts of the shader library, all under shaderLibrary. The heading takes a
 * finished category label: with "Formen" it reads "Shader-Bibliothek · Formen".
 */
export default {
  shaderLibrary: {
    section: 'Shader-Bibliothek · {{category}}',
    categories: {
      textures: 'Texturen',
      shapes: 'Formen',
      shape_effects: 'Formeffekte',
      adjustments: 'Anpassungen',
      blurs: 'Unschärfen',
      stylize: 'Stilisieren',
      distortions: 'Verzerrungen',
      transitions: 'Übergänge',
    },
    credit: 'Aus der Shader-Bibliothek von Quobrix (MIT).',
    loadFailed: 'Die Shader-Bibliothek konnte nicht geladen werden.',
    retry: 'Erneut versuchen',
  },
}
