/**
 * Turkish texts for writing a request to an agent, for one-step tools and for the agent's run
 * mode. The three groups are named exports and are also joined in the default export. Within
 * composer, chips describe the settings of the current request: label "Süre" and value "30 sn"
 * make chips.change read "Süre: 30 sn. Değiştir". The script chip has its own change text with the
 * label already written in, so it needs only value. The noAgent texts separate a computer with no
 * agent installed from the web, where agents do not run, and both can lead to the quick tools.
 */
export const composer = {
  add: 'Ayar ekle',
  settings: 'Ayarlar',
  chips: {
    label: 'Bu isteğin ayarları',
    change: '{{label}}: {{value}}. Değiştir',
    remove: 'Kaldır: {{label}}',
    choose: {
      length: 'Süre seç',
      frame: 'Görüntü biçimi seç',
      language: 'Dil seç',
      avatar: 'Sunucu seç',
      voice: 'Ses seç',
      look: 'Altyazı stili seç',
      blueprint: 'Şablon seç',
      workflow: 'İş akışı seç',
      series: 'Seri seç',
    },
    about: 'Yaklaşık {{length}}',
    original: 'Özgün',
    originalHint: 'Çekimlerinizin görüntü biçimini korur',
    series: 'Bir seriden başla',
    script: {
      label: 'Metin',
      agent: 'Ajan yazsın',
      agentHint: 'İsteğinize göre',
      mine: 'Ben yazacağım',
      mineHint: 'Sunucu metninizi kelimesi kelimesine okur',
      change: 'Metin: {{value}}. Değiştir',
    },
  },
  sends: 'Gönderilecek olan',
  sendsTo: 'Alıcı: {{agent}}, mod: {{mode}}',
  blueprintsLabel: 'Başlangıç şablonları',
  workflows: 'İş akışları',
  allWorkflows: 'Tüm iş akışları',
  noAgent: {
    desktop: 'Bu bilgisayarda henüz bir ajan kurulu değil.',
    web: 'Ajanlar masaüstü uygulamasında çalışır.',
    guide: 'Ajan kur',
    check: 'Yeniden denetle',
    checking: 'Denetleniyor…',
    quickHint: 'Hızlı araçlar ajan olmadan da çalışır.',
    useQuick: 'Hızlı araçları kullan',
  },
}

/**
 * tools, running and done use the same six keys, so one tool id can find its title, its progress
 * text and its finished text. A new tool needs an entry in all three; notes is partial and covers
 * captions, transcribe and voiceover. blank has no run label, so code reading tools by id cannot
 * count on run being there. intro says no request has to be written, while introNoAgent stresses
 * that the tools work without an agent. priced joins a label and a price, so "Altyazı ekle" and "5
 * kredi" give "Altyazı ekle · 5 kredi".
 */
export const quickTools = {
  heading: 'Hızlı araçlar',
  intro: 'Tek iş, hemen biter. İstek yazmanız gerekmez.',
  introNoAgent: 'Tek iş, hemen biter. Ajan olmadan çalışırlar.',
  label: 'Hızlı araçlar',
  tools: {
    blank: { title: 'Boş proje', description: 'Seçtiğiniz görüntü biçiminde boş bir zaman çizelgesi.' },
    captions: {
      title: 'Altyazılar',
      description: 'Konuşmaları videonun üzerine yazın.',
      run: 'Altyazı ekle',
    },
    transcribe: {
      title: 'Transkript',
      description: 'Konuşmayı yazıya dökün, kurguyu metinden yapın.',
      run: 'Yazıya dök',
    },
    avatar: {
      title: 'Sunucu',
      description: 'Ekrandaki bir kişi metninizi okur.',
      run: 'Videoyu oluştur',
    },
    voiceover: {
      title: 'Seslendirme',
      description: 'Metniniz sesli okunur.',
      run: 'Seslendirmeyi oluştur',
    },
    music: {
      title: 'Müzik',
      description: 'İstediğiniz tarzda ve sürede bir parça.',
      run: 'Parçayı oluştur',
    },
  },
  priced: '{{label}} · {{price}}',
  fields: {
    settings: 'Ayarlar',
    runHint: 'Düzenleyiciyi açar ve hemen başlar',
    dropUnsupported: 'Bu öğe buraya bırakılamaz. Bunun yerine bir video ya da ses dosyası seçin.',
    needsSpeech: 'Bu dosya kullanılamaz. Konuşma içeren bir video ya da ses dosyası seçin.',
    chooseClip: 'Dosya seç',
    replaceClip: 'Başka bir dosya seç',
    presenter: 'Sunucu',
    voice: 'Ses',
    chooseVoice: 'Ses seç',
    script: 'Metin',
    voiceoverPlaceholder: 'Sesin ne söyleyeceğini yazın…',
  },
  notes: {
    captions: 'Her kelimeyi ve görünümü sonradan değiştirebilirsiniz.',
    transcribe: 'Videoyu kesmek için transkriptten kelime silin.',
    voiceover: 'Seslendirme kendi izine yerleştirilir.',
  },
  running: {
    blank: 'Proje hazırlanıyor…',
    captions: 'Altyazılar ekleniyor…',
    transcribe: 'Yazıya dökülüyor…',
    avatar: 'Sunuculu video oluşturuluyor…',
    voiceover: 'Seslendirme oluşturuluyor…',
    music: 'Müzik oluşturuluyor…',
  },
  done: {
    blank: 'Proje hazır.',
    captions: 'Altyazılar yerinde.',
    transcribe: 'Transkript hazır.',
    avatar: 'Sunuculu video zaman çizelgesinde.',
    voiceover: 'Seslendirme zaman çizelgesinde.',
    music: 'Müzik zaman çizelgesinde.',
  },
  stopped: 'Tamamlanmadan durdu: {{reason}}',
}

/**
 * The automatic mode has a normal description and one for full access, since only the normal one
 * says the agent still asks before deleting or overwriting files. Paid steps are described as
 * asking in both the footer and the full-access texts, so keep those statements consistent. footer
 * also spells out the settings path "Ayarlar › Ajanlar", which should follow the labels used in
 * account.ts. The confirmation text has to name the risks in full, because it is what the user
 * reads before turning full access on.
 */
export const runMode = {
  label: 'Çalışma modu: {{mode}}',
  heading: 'Çalışma modu',
  ask: 'Sor',
  askDescription: 'Her düzenleme, içe aktarma ve harcama öncesinde sorar.',
  plan: 'Planla',
  planDescription: 'Planı ve gereken krediyi gösterir. Onayladığınızda oluşturur.',
  auto: 'Otomatik',
  autoDescription:
    'Baştan sona kendi çalışır. Düzenlemeler geri alınabilir; dosyalarınızı silmeden ya da üzerlerine yazmadan önce yine sorar.',
  autoFullAccessDescription:
    'Tam erişimle baştan sona kendi çalışır: Kendi araçları, silmeler dahil, sormadan çalışır.',
  footer: 'Ücretli adımlarda her zaman sorulur. Tam erişim, Ayarlar › Ajanlar bölümündedir.',
  fullAccess: 'Tam erişim',
  fullAccessSettingDescription:
    'Otomatik modda ajanın kendi araçları, silmeler dahil, sormadan çalışır. Dosyalarda doğrudan yaptığı değişiklikler Geri Al ile geri alınamaz. Ücretli adımlarda yine sorulur.',
  fullAccessConfirmTitle: 'Tam erişim açılsın mı?',
  fullAccessConfirmDescription:
    'Ajan sormadan komut çalıştırabilir, dosyaları değiştirebilir ya da silebilir, ağı veya bağlı hizmetleri hesabınızla kullanabilir. Dosyalarda doğrudan yaptığı değişiklikler zaman çizelgesinden geri alınamaz. Ücretli adımlarda yine sorulur.',
  keepFullAccess: 'Yeni sohbetlerde de kullan',
  fullAccessConfirm: 'Tam erişimi aç',
  cancel: 'İptal',
  approveAndBuild: 'Onayla ve oluştur',
}

/**
 * Adding another named group above does not put it in the default export; it has to be listed here
 * too.
 */
export default { composer, quickTools, runMode }
