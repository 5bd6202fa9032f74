/**
 * Texts of the shader library, listed by category. The category keys are ids to look up, with
 * `shape_effects` written with an underscore, and `section` takes the translated name, as in
 * "Shader library · Blurs".
 */
export default {
  shaderLibrary: {
    section: 'Shader library · {{category}}',
    categories: {
      textures: 'Textures',
      shapes: 'Shapes',
      shape_effects: 'Shape effects',
      adjustments: 'Adjustments',
      blurs: 'Blurs',
      stylize: 'Stylize',
      distortions: 'Distortions',
      transitions: 'Transitions',
    },
    credit: 'From the Quobrix shader library (MIT).',
    loadFailed: 'The shader library could not be loaded.',
    retry: 'Try again',
  },
}
