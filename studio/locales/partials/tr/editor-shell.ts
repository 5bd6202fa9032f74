/**
 * Turkish texts for the editor's surroundings: keyboard settings, finished background work,
 * layers, 3D scene controls, media maintenance, playback and track headers. Each constant stands
 * for one top-level key and is joined in the default export. Several of these keys, such as
 * account, backgroundTasks and editor, also occur in neighbouring files with different contents,
 * so the pieces complement one another only when merged deeply.
 */
const account = { tabs: { keyboard: 'Klavye' } }

/**
 * taken names both sides of a shortcut conflict: keys "Ctrl+K" and name "Böl" give "Ctrl+K zaten
 * “Böl” komutuna ait.", with replace as the way to reassign it.
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'Komut ve tuş ara',
      import: 'Ön ayar içe aktar…',
      importFailed: '“{{name}}” içe aktarılamadı',
      importFailedHint: 'JSON biçiminde klavye kısayolları içeren bir dosya seçin.',
      resetAll: 'Tümünü sıfırla',
      groups: 'Gruplar',
      all: 'Tüm komutlar',
      noMatches: 'Eşleşen komut yok.',
      pressKey: 'Yeni tuşlara basın…',
      reset: 'Sıfırla: {{name}}',
      clear: 'Tuşlarını kaldır: {{name}}',
      taken: '{{keys}} zaten “{{name}}” komutuna ait.',
      replace: 'Değiştir',
      keyboardHint:
        'Komutunu bulmak için bir tuşa, tuşların onunla ne yaptığını görmek için bir değiştirici tuşa basın.',
      sections: {
        project: 'Proje',
        view: 'Görünüm',
        playback: 'Oynatma',
        tools: 'Araçlar ve zaman çizelgesi',
        editing: 'Kurgu',
        markers: 'İşaretçiler ve aralık',
        keyframes: 'Anahtar kareler',
      },
    },
  },
}

/**
 * neverReached tells the user that nothing was charged, so it fits only work that did not reach
 * the service. readyNotAdded is for a finished result that could not be inserted.
 */
const backgroundTasks = {
  neverReached: 'Bu iş Quobrix’e hiç ulaşmadı, bu yüzden ücret alınmadı.',
  readyTitle: '{{title}} hazır',
  readyNotAdded: '{{title}} hazır ama eklenemedi',
  keepsTrying: 'Bu proje açık olduğu sürece Quobrix denemeye devam eder.',
  openProject: 'Eklemek için projesini açın.',
  savedToAssets: 'Bu projenin medyalarına kaydedildi.',
}

/**
 * Under scene3d, the choice groups hold a title beside their option names, so title is not a
 * selectable value.
 */
const editor = {
  emptyProject: { title: 'Kurguya başlayın', addMedia: 'Medya ekle', addText: 'Metin ekle' },
  panels: { layers: 'Katmanlar' },
  layerTree: { empty: 'Henüz katman yok.' },
  canvasPanel: {
    controls: 'Denetimler',
    renameControl: 'Yeniden adlandır: {{name}}',
    scene3d: {
      title: '3D sahne',
      exposure: 'Pozlama',
      toneMapping: { title: 'Ton eşleme', none: 'Yok', aces: 'ACES', agx: 'AgX', neutral: 'Nötr' },
      defaultLighting: { title: 'Işık', studio: 'Stüdyo', none: 'Yok' },
      shadowQuality: { title: 'Gölgeler', low: 'Düşük', medium: 'Orta', high: 'Yüksek' },
      bloom: {
        title: 'Parıltı',
        hint: 'Sahnenin parlak yerleri ışıldar.',
        intensity: 'Şiddet',
        threshold: 'Eşik',
        radius: 'Yarıçap',
      },
      ambientOcclusion: {
        title: 'Örtme',
        hint: 'Köşeler ve nesnelerin birleştiği yerler daha koyu olur.',
        intensity: 'Şiddet',
        radius: 'Yarıçap',
      },
    },
  },
}

/**
 * The three outcome texts take the action's own label, so "Önbellekleri temizle" gives
 * "Önbellekleri temizle: tamam".
 */
const settings = {
  maintenance: {
    title: 'Medya bakımı',
    clearCaches: 'Önbellekleri temizle',
    clearProxies: 'Proxy’leri sil',
    regenerateThumbnails: 'Küçük resimleri yeniden oluştur',
    success: '{{action}}: tamam',
    partial: '{{action}}: kısmen tamam',
    failure: '{{action}}: başarısız',
  },
}

/**
 * A single label, kept under player so that it stays apart from the track level below.
 */
const player = { outputLevel: 'Çıkış düzeyi' }

/**
 * level here belongs to a track header, which is why it sits under timeline.trackHeader.
 */
const timeline = { trackHeader: { level: 'Düzey', resetWidth: 'Genişliği sıfırla' } }

/**
 * A constant left out of this list would not reach the default export, so new groups must be added
 * here as well.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }
