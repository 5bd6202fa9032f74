/**
 * Turkish text for cloning a voice: recording advice, upload or microphone input, trimming,
 * consent, naming and progress. The 15-second minimum is written out in both the guide and
 * trimHint, so the two must change together. In consent, the terms tag wraps just the document
 * title; the Turkish case ending follows the closing tag, and the tag name must stay as it is. The
 * genders keys are capitalized identifiers and must keep that spelling. The creatingHint message
 * tells the user to look under the filter's name, so it depends on the wording of filter.
 */
export default {
  voiceClone: {
    title: 'Ses klonla',
    guide: {
      duration: {
        label: 'Süre:',
        text: 'En az 15 saniye kaydedin',
      },
      quality: {
        label: 'Kalite:',
        text: 'Canlı ve net konuşun',
      },
      speaker: {
        label: 'Konuşmacı:',
        text: 'Tek kişi konuşsun, arka plan gürültüsü az olsun',
      },
    },
    modes: {
      upload: 'Yükle',
      record: 'Kaydet',
    },
    pick: 'Bir ses örneği yükleyin veya sürükleyin',
    pickTypes: 'Ses/video: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Ses örneği',
      record: 'Kaydedilen örnek',
    },
    trimHint: 'En az 15 saniye net konuşma içeren bir bölüme kırpın.',
    trimStart: 'Örneğin başı',
    trimEnd: 'Örneğin sonu',
    remove: 'Örneği kaldır',
    play: 'Sesi oynat',
    pause: 'Sesi duraklat',
    scriptTitle: 'En iyi sonuç için bunu yüksek sesle okuyun:',
    script:
      'Sistemin sesimi doğru yakalayabilmesi için net ve sabit bir hızda konuşuyorum. Bu örnek, ses klonlama özelliğinin nasıl çalıştığını gösterir.',
    microphone: 'Mikrofon',
    start: 'Kaydı başlat',
    stop: 'Kaydı durdur',
    startHint: 'başlamak için mikrofona tıklayın',
    consent:
      'Bu içeriği yüklemek için gerekli tüm haklara, lisanslara ve izinlere sahip olduğumu onaylıyor ve <terms>Quobrix Hüküm ve Koşulları</terms>nı kabul ediyorum.',
    name: 'Ad',
    namePlaceholder: 'örn. Ses Klonum',
    language: 'Özgün dil',
    gender: 'Cinsiyet',
    genders: {
      Male: 'Erkek',
      Female: 'Kadın',
    },
    creating: 'Ses klonu oluşturuluyor...',
    creatingTime: 'Bu genellikle yaklaşık 30 saniye sürer',
    creatingHint: 'Klonlanan sesiniz Klonlanmış ses filtresinde görünecek.',
    filter: 'Klonlanmış ses',
    cancel: 'İptal',
    continue: 'Devam',
    clone: 'Sesi klonla',
    errors: {
      unreadable: 'Bu dosya okunamadı.',
      microphone: 'Mikrofon açılamadı. Tarayıcıda izin verip yeniden deneyin.',
    },
  },
}
