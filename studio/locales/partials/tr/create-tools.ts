export const editor = {
  create: {
    working: 'Çalışıyor…',
    failed: 'İşlem tamamlanamadı. Yeniden deneyin.',
    askInstead: 'Bunun yerine asistana sor',
    avatar: {
      choose: 'Sunucu seç',
      upload: 'Yükle',
      uploadFailed: 'Bu dosya burada kullanılamadı.',
      script: 'Sunucunun metni',
      placeholder: 'Sunucunun ne söyleyeceğini yazın…',
      audioField: 'Söyleyeceği',
      pickAudio: 'Medyadan bir ses dosyası seç',
      noAudio: 'Medyada henüz ses yok',
      ask: 'Bu metni sunucuya okut. Sunucu: {{presenter}}. Ses: {{voice}}. Metin: {{script}}',
      askPicture:
        'Bu resimden, metni okuyan bir avatar videosu oluştur. Resim: {{picture}}. Ses: {{voice}}. Metin: {{script}}',
      askAudio:
        'Sunucunun bu ses dosyasını konuştuğu bir avatar videosu oluştur. Sunucu: {{presenter}}. Ses dosyası: {{audio}}',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Animasyon ara',
    clearSearch: 'Aramayı temizle',
    appliedToast: '{{name}} uygulandı',
    transitionBlocked: 'Klipteki geçiş bu animasyona yer bırakmıyor.',
    noRoom: 'Klip bu animasyon için çok kısa.',
    groupStates: 'Bu grup durumlarıyla hareket eder. Bunun yerine içindeki bir katmanı canlandırın.',
    applyFailed: 'Animasyon uygulanamadı.',
    saveFailed: 'Animasyon kaydedilemedi',
    selectClipFirst: 'Önce bir klip seçin',
    incompatibleType: 'Bu animasyon başka türde bir klip için hazırlanmış: {{type}}.',
    incompatibleProperty: 'Klipte bu animasyonun hareket ettirdiği bir özellik yok.',
  },
  animateStages: {
    presetParameters: 'Ayarlar',
    presetParametersHint: 'Seçili animasyonu değiştirir.',
  },
  motionGenerator: {
    duration: 'Süre',
    intensity: 'Şiddet',
    bakeConfirmTitle: 'Bu hareket anahtar karelere dönüştürülsün mü?',
    bakeConfirmDescription:
      'Ardından her anahtar kareyi düzenleyebilirsiniz, ancak üretilen hareketin ayarları artık geçerli olmaz.',
    bakeConfirmAction: 'Anahtar kare oluştur',
  },
}

export default { editor }
