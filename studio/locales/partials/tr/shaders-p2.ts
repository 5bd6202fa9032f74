/**
 * Turkish texts for a shader's fields and compile status, and for undo across several timelines.
 * Both heavy and tooSlow report the time per frame, but only quarantined says that the shader was
 * stopped, because it was locking up the graphics card.
 */
export const shaderEditor = {
  newShader: 'Yeni shader',
  editShader: 'Shader’ı düzenle',
  library: { duplicate: 'Bu projeye kopyala' },
  field: {
    name: 'Koddaki ad',
    label: 'Etiket',
    labelPlaceholder: 'Koddaki gibi',
    description: 'Açıklama',
    options: 'Seçenekler',
  },
  issues: 'Sorunlar',
  status: {
    compiling: 'Derleniyor…',
    errors_one: '{{count}} hata',
    errors_other: '{{count}} hata',
    quarantined: 'Durduruldu: ekran kartını kilitliyordu',
    off: 'Kapalı',
    tooSlow: 'Çok yavaş: kare başına yaklaşık {{ms}} ms',
    heavy: 'Ağır: kare başına yaklaşık {{ms}} ms',
    ready: 'Hazır',
  },
  uses: { inComposition: 'Başka bir zaman çizelgesinde' },
}

/**
 * The Refused texts say that the step stops until a later change is undone in the named timeline.
 * The Over texts say it went ahead, because that change can no longer be undone there. The last
 * two entries are lower case, so they fit {{timeline}} inside a sentence.
 */
export const timelineHistory = {
  undoRefused:
    'Geri alma burada durur. Bu adımdan sonra başka bir yerde yapılan değişiklik bu zaman çizelgesine ulaştı. Önce onu orada geri alın: {{timeline}}.',
  redoRefused:
    'Yineleme burada durur. Bu adım geri alındıktan sonra başka bir yerde yapılan değişiklik bu zaman çizelgesine ulaştı. Önce onu orada geri alın: {{timeline}}.',
  undoOver:
    'Geri alındı. Başka bir yerde ({{timeline}}) sonradan yapılan değişiklik artık orada geri alınamaz; bu yüzden burada da geri alındı.',
  redoOver:
    'Yinelendi. Bu adım geri alındıktan sonra başka bir yerde ({{timeline}}) yapılan değişiklik artık orada geri alınamaz; onun yerine bu adım geçer.',
  mainTimeline: 'ana zaman çizelgesi',
  anotherTimeline: 'silinmiş bir zaman çizelgesi',
}

export default { shaderEditor, timelineHistory }
