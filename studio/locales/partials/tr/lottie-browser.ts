export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Animasyon ara',
  clearSearch: 'Aramayı temizle',
  categories: { featured: 'Öne çıkanlar', popular: 'Popüler', recent: 'Yeni' },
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
}

export const stockBrowser = {
  search: 'Pexels’ta ara',
  kind: 'Ne aranacak',
  videos: 'Videolar',
  photos: 'Fotoğraflar',
  kinds: {
    video: 'video',
    image: 'fotoğraf',
  },
  addToTimeline: 'Zaman çizelgesine stok {{kind}} ekle: {{id}}',
  loading: 'Aranıyor…',
  empty: 'Hiçbir şey bulunamadı',
  error: 'Arama yapılamadı',
  more: 'Daha fazla göster',
  credit: 'Videoları ve fotoğrafları Pexels sağlar',
  adding: 'Zaman çizelgesine ekleniyor: {{label}}',
  added: 'Zaman çizelgesine eklendi: {{label}}',
}

export default { lottieBrowser, stockBrowser }
