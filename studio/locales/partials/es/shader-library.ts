/**
 * Words the built-in shader library; `section` takes a translated category, so "Texturas" gives
 * "Biblioteca de shaders · Texturas". The key `shape_effects` keeps its underscore because lookups
 * match it exactly.
 */
export default {
  shaderLibrary: {
    section: 'Biblioteca de shaders · {{category}}',
    categories: {
      textures: 'Texturas',
      shapes: 'Formas',
      shape_effects: 'Efectos de forma',
      adjustments: 'Ajustes',
      blurs: 'Desenfoques',
      stylize: 'Estilizar',
      distortions: 'Distorsiones',
      transitions: 'Transiciones',
    },
    credit: 'De la biblioteca de shaders de Quobrix (MIT).',
    loadFailed: 'No se pudo cargar la biblioteca de shaders.',
    retry: 'Reintentar',
  },
}
