/**
 * Turkish texts for the preview and the tools that work directly on the picture, such as paths,
 * pins, captions and the source monitor. The dot after {{frame}} makes an ordinal, so frame 24
 * gives "24. karedeki konum"; without it the phrase is wrong. Several messages explain a refusal
 * and its way out: separate X and Y keyframes block recording a path, and an animated path lets
 * points move but not be added or deleted. Its keyframes need the playhead inside the clip and
 * outside transitions. The compass keys of effectWindow mean screen edges, so east is the right
 * edge.
 */
export default {
  preview: {
    behind: 'Görüntü yükleniyor',
    zoom: {
      auto: 'Sığdır',
      tooltip: 'Yakınlaştırma: {{label}}',
      ariaLabel: 'Önizleme yakınlığı: {{label}}',
    },
    liquify: {
      brush: 'Sıvılaştırma fırçası',
      full: 'Bu efekt daha fazla fırça darbesi alamaz. Devam etmek için bir Liquify daha ekleyin.',
    },
    meshWarp: {
      point: 'Satır {{row}}, sütun {{column}}',
    },
    motionSketch: {
      separated: 'X ve Y’nin kendi anahtar kareleri var. Yol kaydetmek için onları silin.',
      tooShort: 'Hiçbir şey kaydedilmedi. Film oynarken sürüklemeye devam edin.',
      start: 'Hareket çiz',
      hint: 'Yolunu kaydetmek için oynatma sırasında katmanı sürükleyin.',
    },
    graphicParts: {
      typeWords: 'Kelimeler',
      leave: 'Parçalardan çık',
    },
    captions: {
      safeTop: 'güvenli üst',
      safeBottom: 'güvenli alt',
      applyToProject: 'Yerleşimi tüm projeye uygula',
      applyToProjectLabel: 'Altyazı yerleşimini tüm projeye uygula',
    },
    motionPath: {
      key: '{{frame}}. karedeki konum',
      tangent: '{{frame}}. karedeki eğri',
    },
    path: {
      edit: 'Yolun noktaları',
      draw: 'Şekil çiz',
      drawHint: 'Nokta koymak için tıklayın. Şekli kapatmak için ilk noktaya tıklayın.',
      topology: 'Yol canlandırılmış: noktaları taşınabilir, ancak eklenemez ya da silinemez.',
      frame:
        'Yol canlandırılmış ve burada anahtar kare alamaz. Oynatma kafasını klibin içine, geçişlerin dışına getirin.',
    },
    pointOfInterest: 'Hedef nokta',
    puppet: {
      addPin: 'İğne ekle',
      pin: 'İğne {{number}}',
    },
    effectWindow: {
      center: 'Pencerenin ortası',
      rotation: 'Pencereyi döndür',
      east: 'Sağ kenar',
      west: 'Sol kenar',
      north: 'Üst kenar',
      south: 'Alt kenar',
    },
    trim: {
      in: 'GİRİŞ',
      out: 'ÇIKIŞ',
    },
    blocked: {
      trackLocked: 'Bu katmanın izi kilitli',
      driven: 'Bu katmanı bir ifade ya da bağlantı hareket ettiriyor',
    },
    source: {
      label: 'Kaynak monitörü',
      open: 'Kaynak monitöründe aç',
      range: 'İşaretli süre',
      insert: 'Oynatma kafasında araya ekle',
      overwrite: 'Oynatma kafasında üzerine yaz',
    },
    sourceEdit: {
      inserted: 'Araya eklendi',
      overwritten: 'Üzerine yazıldı',
    },
    scopes: {
      title: 'Skoplar',
      close: 'Skopları kapat',
    },
  },
}
