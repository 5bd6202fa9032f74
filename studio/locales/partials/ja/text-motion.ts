/**
 * Japanese labels for text that animates by character, word, line or as a whole. The hint states
 * the rule behind the three slots: in and out sit at the clip's ends, and loop plays between them.
 */
export default {
  textMotion: {
    sectionTitle: 'テキストアニメーション',
    hint: 'テキストが文字、単語、行ごとに動きます。インとアウトはクリップの両端で、ループはその間で再生されます。',
    slots: {
      in: 'イン',
      out: 'アウト',
      loop: 'ループ',
    },
    duration: 'デュレーション',
    stagger: '遅延',
    intensity: '強さ',
    order: '順序',
    orders: {
      forward: '先頭から',
      backward: '末尾から',
      center: '中央から',
      random: 'ランダム',
    },
    removePreset: '{{name}}を削除',
    unit: '動かす単位',
    units: {
      character: '文字',
      word: '単語',
      line: '行',
      'whole-clip': 'テキスト全体',
    },
  },
}
