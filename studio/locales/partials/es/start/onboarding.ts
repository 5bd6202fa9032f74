export default {
  onboarding: {
    checking: 'Abriendo Studio…',
    welcome: 'Te damos la bienvenida a Quobrix Studio. Dos preguntas breves nos ayudan a mejorarlo.',
    welcomeName: 'Hola, {{name}}. Dos preguntas breves nos ayudan a mejorar Studio.',
    skip: 'Omitir',
    makes: {
      title: '¿Qué quieres crear?',
      social: 'Videos para redes sociales',
      films: 'Películas y documentales',
      teaching: 'Clases y tutoriales',
      products: 'Videos de producto y anuncios',
      other: 'Otra cosa',
    },
    experience: {
      title: '¿Cuánta experiencia tienes en edición de video?',
      'new': 'Estoy empezando',
      some: 'He editado algunos videos',
      professional: 'Me dedico a la edición',
    },
  },
}
