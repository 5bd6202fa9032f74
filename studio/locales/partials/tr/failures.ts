/**
 * Turkish texts for a full disk, a damaged project file and a copy that could not be saved.
 */
const editor = {
  saveState: {
    storageFull: 'Yer kalmadı. Diskte yer açın veya hiçbir projenin ihtiyaç duymadığı medyayı silin.',
  },
}

/**
 * Both texts also stand in start/app.ts, so a new wording has to go into both files to keep them
 * alike.
 */
const app = {
  notices: 'Bildirimler',
  routeError: {
    causeDamaged:
      'Bu projenin bir dosyası hasarlı ve okunamıyor. Dosyayı bir yedekten geri koyun veya projeyi çöp kutusuna taşıyın.',
  },
}

export default { editor, app, export: { dialog: { copyFailed: 'Kopya kaydedilemedi' } } }
