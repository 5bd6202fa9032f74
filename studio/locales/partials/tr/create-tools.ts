/**
 * Turkish texts for creating presenter videos, picking voices, applying animation presets and
 * turning generated motion into keyframes. In the avatar group, faces chooses a presenter or a
 * picture, and speech chooses a script or an audio file. The three ask texts are complete
 * instructions for those combinations: ask takes presenter, voice and script, askPicture swaps the
 * presenter for a picture, and askAudio takes presenter and audio with no voice or script. A wrong
 * placeholder name would leave the instruction without its value. The tips are split into best and
 * avoid, covering the photo for a new presenter.
 */
export const editor = {
  create: {
    working: 'Çalışıyor…',
    failed: 'İşlem tamamlanamadı. Yeniden deneyin.',
    askInstead: 'Bunun yerine asistana sor',
    voices: {
      search: 'Ses ara',
      own: 'Sesleriniz',
      all: 'Tüm sesler',
      loading: 'Sesler yükleniyor…',
      none: 'Eşleşen ses yok',
    },
    avatar: {
      title: 'Sunuculu video',
      faces: {
        presenter: 'Sunucu',
        picture: 'Resim',
      },
      speech: {
        script: 'Metin',
        audio: 'Ses dosyası',
      },
      pickPicture: 'Medyadan bir resim seç',
      noPicture: 'Medyada henüz resim yok',
      quality: 'Kalite',
      loadFailed: 'Oluşturulan videolar yüklenemedi.',
      actorsFailed: 'Sunucular yüklenemedi.',
      loadingActors: 'Sunucular yükleniyor…',
      newPresenter: 'Yeni sunucu',
      tips: {
        best: {
          title: 'En iyi sonuç için',
          front: 'Kameraya dönük yüz, açık gözler',
          light: 'Tüm yüzde eşit ışık',
          sharp: 'Baş ve omuzları gösteren net bir fotoğraf',
        },
        avoid: {
          title: 'Kaçının',
          covered: 'Güneş gözlüğü, maske veya yüzü kapatan eller',
          group: 'Birden fazla kişi',
          filters: 'Filtreler ve ağır rötuş',
        },
      },
      addPhoto: 'Bir fotoğraf bırakın veya seçin',
      discardPhoto: 'Fotoğrafı kaldır',
      consent:
        'Bu içeriği yüklemek için gereken tüm hak, lisans ve izinlere sahip olduğumu onaylıyor ve <terms>Quobrix Hüküm ve Koşullarını</terms> kabul ediyorum. Quobrix hizmetlerini ve çıktılarını bu koşulları ihlal edecek biçimde kullanmayacağım.',
      back: 'Geri',
      continue: 'Devam',
      name: 'Ad',
      namePlaceholder: 'ör. Sunucum',
      gender: 'Cinsiyet',
      genders: {
        female: 'Kadın',
        male: 'Erkek',
      },
      create: 'Oluştur',
      creating: 'Sunucu oluşturuluyor…',
      creatingHint: 'Genellikle birkaç saniye sürer',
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
    presetParametersHint: 'Uygulayacağınız bir sonraki animasyon için.',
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

/**
 * With this wrapper, paths start at editor, as in editor.create.voices.search. color-panel.ts and
 * editor-shell.ts also export an editor key, so combining these objects needs a deep merge; a
 * shallow spread would keep just the last editor object. The blocked-preset messages above are
 * separate by cause: a clip that is too short, a transition in the way, a different clip type or
 * no matching property. Keep them distinct, since the user's next step differs for each.
 */
export default { editor }
