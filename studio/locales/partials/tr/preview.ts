export const preview = {
  zoom: { auto: 'Sığdır', tooltip: 'Yakınlaştırma: {{label}}', ariaLabel: 'Önizleme yakınlığı: {{label}}' },
  motionSketch: {
    start: 'Hareket çiz',
    hint: 'Yolunu kaydetmek için oynatma sırasında katmanı sürükleyin.',
  },
  graphicParts: { typeWords: 'Kelimeler' },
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
  sourceEdit: { inserted: 'Araya eklendi', overwritten: 'Üzerine yazıldı' },
}

export const player = {
  pause: 'Duraklat',
  play: 'Oynat',
  position: 'Konum',
  controls: 'Oynatma',
  duration: 'Süre',
}

export default { preview, player }
