/**
 * Turkish texts for the first start: a greeting, then questions about what the user makes and how
 * well they know editing. Both greetings announce two short questions, so adding a third means
 * rewording them. The welcomeName form needs a name; welcome works without one.
 */
export default {
  onboarding: {
    checking: 'Studio açılıyor…',
    welcome: 'Quobrix Studio’ya hoş geldiniz. İki kısa soru, onu geliştirmemize yardımcı olur.',
    welcomeName: 'Hoş geldiniz, {{name}}. İki kısa soru, Studio’yu geliştirmemize yardımcı olur.',
    skip: 'Geç',
    makes: {
      title: 'Ne yapmak istiyorsunuz?',
      social: 'Sosyal medya videoları',
      films: 'Filmler ve belgeseller',
      teaching: 'Dersler ve eğitim videoları',
      products: 'Ürün videoları ve reklamlar',
      other: 'Başka bir şey',
    },
    experience: {
      title: 'Video kurgusunu ne kadar biliyorsunuz?',
      'new': 'Yeni başlıyorum',
      some: 'Birkaç video kurguladım',
      professional: 'Mesleğim kurgu',
    },
  },
}
