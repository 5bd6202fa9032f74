/**
 * Words the German welcome and its two questions. Both welcome texts say "Zwei kurze Fragen",
 * which matches the makes and experience groups; adding or dropping a question means changing
 * both. Use welcome when there is no name, because welcomeName would leave a gap.
 */
export default {
  onboarding: {
    checking: 'Studio wird geöffnet …',
    welcome: 'Willkommen bei Quobrix Studio. Zwei kurze Fragen helfen uns, es zu verbessern.',
    welcomeName: 'Willkommen, {{name}}. Zwei kurze Fragen helfen uns, Studio zu verbessern.',
    skip: 'Überspringen',
    makes: {
      title: 'Was möchtest du machen?',
      social: 'Videos für soziale Medien',
      films: 'Filme und Dokumentationen',
      teaching: 'Unterricht und Anleitungen',
      products: 'Produktvideos und Werbung',
      other: 'Etwas anderes',
    },
    experience: {
      title: 'Wie gut kennst du dich mit Videoschnitt aus?',
      'new': 'Ich fange gerade an',
      some: 'Ich habe schon ein paar Videos geschnitten',
      professional: 'Ich schneide beruflich',
    },
  },
}
