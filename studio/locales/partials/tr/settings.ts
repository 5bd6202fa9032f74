/**
 * Turkish texts for media upkeep and its results. A partial run with 3 of 5 items done reads "3/5
 * tamamlandı. Başarısız: 2" after the action's name. In couldntProcessItems, {{detail}} follows
 * the last word with no space or stop, so the detail has to bring its own separator, and an empty
 * one ends the sentence there. The one and other forms are alike, as the noun stays singular.
 */
export default {
  settings: {
    maintenance: {
      title: 'Medya bakımı',
      clearCaches: 'Önbellekleri temizle',
      clearProxies: 'Proxy’leri sil',
      regenerateThumbnails: 'Küçük resimleri yeniden oluştur',
      success: '{{action}}: tamam',
      partial: '{{action}}: kısmen tamam',
      failure: '{{action}}: başarısız',
    },
    feedback: {
      filesMissing: 'Bu medyaların dosyaları eksik: {{names}}.',
      noMediaNeededUpdating: 'Güncellenmesi gereken medya yoktu.',
      completedForItems_one: '{{action}}: {{count}} öğe tamamlandı.',
      completedForItems_other: '{{action}}: {{count}} öğe tamamlandı.',
      couldntProcessItems_one: '{{action}}: {{count}} öğe başarısız{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}} öğe başarısız{{detail}}',
      partialOutcome: '{{action}}: {{succeeded}}/{{total}} tamamlandı. Başarısız: {{failed}}',
    },
    toasts: {
      itemsUpdated_one: '{{count}} öğe güncellendi',
      itemsUpdated_other: '{{count}} öğe güncellendi',
      itemsUpdatedFailed_one: '{{count}} öğe güncellendi. Başarısız: {{failed}}',
      itemsUpdatedFailed_other: '{{count}} öğe güncellendi. Başarısız: {{failed}}',
    },
  },
}
