/**
 * Texts for the shader library and its category headings. The category name is placed after a dot,
 * so textures gives "Biblioteca de shaders · Texturas".
 */
export default {
  shaderLibrary: {
    section: 'Biblioteca de shaders · {{category}}',
    categories: {
      textures: 'Texturas',
      shapes: 'Formas',
      shape_effects: 'Efeitos de forma',
      adjustments: 'Ajustes',
      blurs: 'Desfoques',
      stylize: 'Estilizar',
      distortions: 'Distorções',
      transitions: 'Transições',
    },
    credit: 'Da biblioteca de shaders da Quobrix (MIT).',
    loadFailed: 'Não foi possível carregar a biblioteca de shaders.',
    retry: 'Tentar de novo',
  },
}
