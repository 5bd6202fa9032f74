/**
 * Turkish text for choosing how freely the assistant works: ask first, plan first or run on its
 * own. Automatic mode has two descriptions, because full access changes the promise: without it,
 * deleting or overwriting files still prompts; with it, the agent's own tools run unasked,
 * deletions included. Paid steps prompt in both cases, and the full access texts repeat this. The
 * footer spells out the settings path, so it must follow those labels.
 */
export default {
  runMode: {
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
  },
}
