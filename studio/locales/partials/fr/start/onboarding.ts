/**
 * Words the French first-run questions. There are two greetings, and welcomeName needs a name
 * value. Both announce two short questions, matching the makes and experience groups, so adding a
 * third group means rewording both greetings.
 */
export default {
  onboarding: {
    checking: 'Ouverture de Studio…',
    welcome: 'Bienvenue dans Quobrix Studio. Deux courtes questions nous aident à l’améliorer.',
    welcomeName: 'Bienvenue, {{name}}. Deux courtes questions nous aident à améliorer Studio.',
    skip: 'Passer',
    makes: {
      title: 'Que voulez-vous créer ?',
      social: 'Des vidéos pour les réseaux sociaux',
      films: 'Des films et des documentaires',
      teaching: 'Des cours et des tutoriels',
      products: 'Des vidéos de produits et des publicités',
      other: 'Autre chose',
    },
    experience: {
      title: 'Connaissez-vous le montage vidéo ?',
      'new': 'Je débute',
      some: 'J’ai déjà monté quelques vidéos',
      professional: 'Le montage est mon métier',
    },
  },
}
