/**
 * Japanese text for the welcome and its two short questions. welcomeName adds さん after {{name}},
 * so the name must be passed without an honorific; welcome serves when there is no name.
 */
export default {
  onboarding: {
    checking: 'Studioを開いています…',
    welcome: 'Quobrix Studioへようこそ。改善のため、2つの短い質問にお答えください。',
    welcomeName: '{{name}}さん、ようこそ。Studioの改善のため、2つの短い質問にお答えください。',
    skip: 'スキップ',
    makes: {
      title: '何を作りたいですか？',
      social: 'SNS向けの動画',
      films: '映画やドキュメンタリー',
      teaching: '授業やチュートリアル',
      products: '商品紹介や広告',
      other: 'その他',
    },
    experience: {
      title: '動画編集の経験はどのくらいですか？',
      'new': 'はじめて',
      some: '何本か編集したことがある',
      professional: '仕事で編集している',
    },
  },
}
