/**
 * Brazilian Portuguese texts for the first-run greeting and its two questions. welcomeName is the
 * greeting with a name, so "Ana" gives "Olá, Ana."; welcome needs no name. Both announce two
 * questions, matching makes and experience, so adding a third means rewording them.
 */
export default {
  onboarding: {
    checking: 'Abrindo o Studio…',
    welcome: 'Boas-vindas ao Quobrix Studio. Duas perguntas rápidas nos ajudam a melhorá-lo.',
    welcomeName: 'Olá, {{name}}. Duas perguntas rápidas nos ajudam a melhorar o Studio.',
    skip: 'Pular',
    makes: {
      title: 'O que você quer criar?',
      social: 'Vídeos para redes sociais',
      films: 'Filmes e documentários',
      teaching: 'Aulas e tutoriais',
      products: 'Vídeos de produto e anúncios',
      other: 'Outra coisa',
    },
    experience: {
      title: 'Qual é a sua experiência com edição de vídeo?',
      'new': 'Estou começando',
      some: 'Já editei alguns vídeos',
      professional: 'Trabalho com edição',
    },
  },
}
