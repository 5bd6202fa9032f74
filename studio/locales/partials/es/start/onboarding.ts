/**
 * Spanish wording for the first-run welcome and its questions. The greeting has two forms,
 * welcomeName when a name is known and welcome when it is not. Both announce two questions,
 * matching the makes and experience groups, so adding a third means changing both.
 */
export default {
  onboarding: {
    checking: 'Abriendo Studio…',
    welcome: 'Te damos la bienvenida a Quobrix Studio. Dos preguntas breves nos ayudan a mejorarlo.',
    welcomeName: 'Hola, {{name}}. Dos preguntas breves nos ayudan a mejorar Studio.',
    skip: 'Omitir',
    makes: {
      title: '¿Qué quieres crear?',
      social: 'Vídeos para redes sociales',
      films: 'Películas y documentales',
      teaching: 'Clases y tutoriales',
      products: 'Vídeos de producto y anuncios',
      other: 'Otra cosa',
    },
    experience: {
      title: '¿Cuánta experiencia tienes en edición de vídeo?',
      'new': 'Estoy empezando',
      some: 'He editado algunos vídeos',
      professional: 'Me dedico a la edición',
    },
  },
}
