/**
 * Turkish notices for projects that were repaired, changed elsewhere, replaced by an older copy,
 * lost or damaged. Each says what was kept, so the user knows no work is gone. Both file messages
 * quote a button's wording, which has to match that button's label.
 */
export default {
  project: {
    repaired: 'Bu proje açılırken onarıldı',
    planUnreadable: 'Bu projenin planı okunamadı',
    planKept: 'Plan projede olduğu gibi kalır.',
    otherVersion: '{{name}} (diğer değişiklikler)',
    changedTwice: 'Başka bir program bu projede aynı şeyleri değiştirdi',
    otherVersionKept: 'Onun sürümü “{{name}}” projesi olarak saklandı.',
    olderCopy: 'Bu projenin dosyasının yerini eski bir kopya aldı',
    olderCopyKept: 'Çalışmanız olduğu gibi kalır. Kopya “{{name}}” projesi olarak saklandı.',
    fileGone:
      '“{{name}}” projesinin dosyası yok olmuş. Çalışmanız hâlâ burada: yeniden yazmak için “Kaydedilmedi. Yeniden dene”ye basın.',
    fileDamaged:
      '“{{name}}” projesinin dosyası bozulmuş. Çalışmanız hâlâ burada: yeniden yazmak için “Kaydedilmedi. Yeniden dene”ye basın. Bozuk dosya yanında kalır.',
  },
}
