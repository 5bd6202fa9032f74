/**
 * Turkish text for searching Pexels and adding results to the timeline. The kinds entries are
 * lower case to sit inside addToTimeline: kind “video” and id 42 give “Zaman çizelgesine stok
 * video ekle: 42”.
 */
export default {
  stockBrowser: {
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
  },
}
