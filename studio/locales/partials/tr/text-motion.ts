/**
 * Turkish text for animating text by character, word, line or as a whole. Keys under slots, orders
 * and units are identifiers, so only their values are translated. The hint quotes the slot names
 * and must change with them.
 */
export default {
  textMotion: {
    sectionTitle: 'Metin animasyonu',
    hint: 'Metin harf, kelime ya da satır olarak hareket eder. Giriş ve Çıkış klibin uçlarında, Döngü ise arada oynar.',
    slots: {
      in: 'Giriş',
      out: 'Çıkış',
      loop: 'Döngü',
    },
    duration: 'Süre',
    stagger: 'Gecikme',
    intensity: 'Şiddet',
    order: 'Sıra',
    orders: {
      forward: 'Baştan sona',
      backward: 'Sondan başa',
      center: 'Ortadan',
      random: 'Rastgele',
    },
    removePreset: 'Kaldır: {{name}}',
    unit: 'Hareket birimi',
    units: {
      character: 'Karakter',
      word: 'Kelime',
      line: 'Satır',
      'whole-clip': 'Tüm metin',
    },
  },
}
