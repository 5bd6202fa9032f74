/**
 * Turkish texts for the motion panel: copying, parenting and retiming layers and summing up a
 * selected range. The range texts are short pieces that can stand side by side, such as "12 kare",
 * "3 anahtar kare" and "2 katmanda", the last meaning "on 2 layers". Their one and other forms
 * match, since the noun does not change after a number.
 */
const editor = {
  compose: {
    title: 'Hareket',
    rename: 'Yeniden adlandır',
    duplicate: 'Çoğalt',
    copy: 'Kopyala',
    paste: 'Yapıştır',
    parent: 'Üst katman',
    noParent: 'Yok',
    parentWhip: 'Bu katmanın izleyeceği katmana sürükleyin',
    unparentHint: 'Ctrl ile tıklamak üst katmanı kaldırır.',
    retimeStart: 'İlk anahtar kareden zamanla',
    retimeEnd: 'Son anahtar kareden zamanla',
    rangeFrames_one: '{{count}} kare',
    rangeFrames_other: '{{count}} kare',
    rangeKeys_one: '{{count}} anahtar kare',
    rangeKeys_other: '{{count}} anahtar kare',
    rangeLayers_one: '{{count}} katmanda',
    rangeLayers_other: '{{count}} katmanda',
    showWhole: 'Tüm zaman çizelgesini göster',
    linkAxes: '{{label}} eksenlerini bağla',
    unlinkAxes: '{{label}} eksenlerini ayır',
    noKeys: 'Henüz anahtar kare yok.',
  },
}

export default { editor }
