/**
 * Turkish texts for searching Lottie animations, paging through them and adding them to the media.
 * The ofTotal text starts with a slash because it continues a page number: a total of 12 gives "/
 * 12". The license tag pair in attributionNote must stay intact around the licence name, since it
 * marks the words to be rendered specially.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Animasyon ara',
    categories: {
      featured: 'Öne çıkanlar',
      popular: 'Popüler',
      recent: 'Yeni',
    },
    addToMedia: 'Medyaya ekle',
    added: 'Eklendi',
    importFailed: 'İçe aktarılamadı. Yeniden denemek için tıklayın.',
    by: 'Yapan: {{author}}',
    empty: 'Eşleşen animasyon yok',
    error: 'Animasyonlar yüklenemedi',
    retry: 'Yeniden dene',
    previous: 'Önceki sayfa',
    next: 'Sonraki sayfa',
    goToPage: 'Sayfa',
    ofTotal: '/ {{total}}',
    attributionNote:
      'LottieFiles’ın <license>Lottie Simple License</license> ile sunduğu ücretsiz animasyonlar. Yayımlarken lütfen yapanın adını belirtin.',
  },
}
