/**
 * Turkish text for creating, searching and editing a clip's captions. The two wordsSelected forms
 * read the same because a Turkish noun stays singular after a number: 1 gives “1 kelime seçili”
 * and 5 gives “5 kelime seçili”. Both keys stay so that either plural form resolves.
 */
export const transcript = {
  title: 'Altyazılar',
  tabLabel: 'Altyazılar',
  sourceAnalyzed: 'Kaynağın tamamı çözümlendi',
  detectedRange:
    'Konuşma algılanan aralık: {{start}} – {{end}}. Sessiz ve yalnızca müzikli bölümler atlanır.',
  emptySelection: 'Altyazılarını düzenlemek için bir video ya da ses klibi seçin.',
  searchPlaceholder: 'Altyazılarda ara',
  nextMatch: 'Sonraki sonuç',
  previousMatch: 'Önceki sonuç',
  clearSearch: 'Aramayı temizle',
  noTranscript: 'Bu klibin henüz altyazısı yok.',
  transcriptionFailed: 'Altyazılar oluşturulamadı.',
  tryAgain: 'Yeniden dene',
  largeTurboFallback: 'Large Turbo için bellek yetmedi. Whisper Small ile yeniden deneniyor…',
  generate: 'Altyazı oluştur',
  transcribing: 'Yazıya dökülüyor…',
  loading: 'Transkript yükleniyor…',
  wordsSelected_one: '{{count}} kelime seçili',
  wordsSelected_other: '{{count}} kelime seçili',
  selectHint: 'Bir kelimeye gitmek için tıklayın; seçmek için sürükleyin.',
  deleteSelection: 'Sil',
  toastRemoved: '{{count}} klip silindi',
  toastNothingRemoved: 'Hiçbir şey silinmedi',
  toastRemoveFailed: 'Seçili kelimeler silinemedi',
  toastTranscribeFailed: 'Yazıya dökme başarısız oldu',
}

/**
 * The default export nests the strings under transcript, while the named export gives them without
 * that level.
 */
export default { transcript }
