/**
 * Turkish texts for the library of looks, text styles, backgrounds and saved presets. The parts
 * texts tell the user which settings go into a preset and which stay on the clip. The noCut
 * message states the rule for transitions: two clips have to touch. The direction keys contain
 * hyphens and therefore need their quotes; each value says where the movement comes from, not
 * where it goes.
 */
export default {
  library: {
    search: 'Kitaplıkta ara',
    none: '“{{query}}” için sonuç yok.',
    sampleText: 'Başlığınız',
    newText: 'Metniniz',
    noCut: 'Geçiş için birbirine değen iki klip gerekir.',
    looks: 'Görünümler',
    saved: 'Kaydedilenler',
    save: 'Kaydet',
    rename: 'Yeniden adlandır',
    savedFor: 'Kaydedilen',
    design: 'Tasarım',
    textStyles: {
      essential: 'Temel',
      broadcast: 'Yayın',
      editorial: 'Editoryal',
      launch: 'Lansman',
      social: 'Sosyal medya',
    },
    fills: {
      title: 'Arka planlar',
      solid: 'Düz renk',
      gradient: 'Gradyan',
    },
    animated: {
      text: 'Metin',
      motion: 'Klipler',
    },
    parts: {
      carried: 'Hazır ayara girer',
      left: 'Klipte kalır',
    },
    direction: 'Yön',
    directions: {
      'from-left': 'Soldan',
      'from-right': 'Sağdan',
      'from-top': 'Yukarıdan',
      'from-bottom': 'Aşağıdan',
    },
    pace: 'Tempo',
    linear: 'Eşit',
  },
}
