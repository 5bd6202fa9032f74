/**
 * Turkish texts for the settings screen, desktop sign-in and problem reports, kept in three
 * constants that the default export joins. The autosave interval uses plural forms: a count of 1
 * reads "Her dakika", while 5 reads "5 dakikada bir". autosaveOff is a separate key, so switching
 * autosave off does not depend on a zero count.
 */
const account = {
  label: 'Hesap',
  settings: 'Ayarlar',
  tabs: {
    general: 'Genel',
    editing: 'Kurgu',
    agents: 'Ajanlar',
    privacy: 'Gizlilik',
    account: 'Hesap',
  },
  autosave: 'Otomatik kaydetme',
  autosaveDescription: 'Siz çalışırken açık projenin ne sıklıkta kaydedileceği.',
  autosaveOff: 'Kapalı',
  autosaveEvery_one: 'Her dakika',
  autosaveEvery_other: '{{count}} dakikada bir',
  showFilmstrips: 'Film şeritleri',
  showFilmstripsDescription: 'Video klipler zaman çizelgesinde görüntülerini gösterir.',
  updates: 'Güncellemeler',
  update: {
    check: 'Güncellemeleri denetle',
    checking: 'Denetleniyor',
    downloading: 'İndiriliyor',
    installing: 'Kaydediliyor ve yeniden başlatılıyor',
    move: 'Uygulamalar’a taşı',
  },
  signOut: 'Oturumu kapat',
}

/**
 * These texts follow a sign-in passed from the browser to the desktop app. In openTip the b tags
 * mark the emphasised app name and must stay paired. failed offers a retry or a fresh start, while
 * invalid tells the user to start again from the app.
 */
const auth = {
  desktop: {
    title: 'Masaüstü uygulamasında oturum açın',
    description: 'Tarayıcınız oturumu bu bilgisayardaki Quobrix Studio’ya aktarır.',
    continueAs: '{{name}} olarak devam et',
    otherAccount: 'Başka bir hesap kullan',
    opening: 'Uygulamada oturum açılıyor…',
    doneTitle: 'Oturum açtınız',
    doneDescription: 'Masaüstü uygulamasında devam edin. Bu sekmeyi kapatabilirsiniz.',
    openTip: 'Hiçbir şey açılmadı mı? Tarayıcınızın <b>Quobrix Studio</b> uygulamasını açmasına izin verin.',
    openAgain: 'Uygulamayı aç',
    failed: 'Oturum açılamadı. Yeniden deneyin ya da uygulamadan baştan başlayın.',
    invalid: 'Bu oturum açma bağlantısı geçerli değil. Uygulamadan baştan başlayın.',
  },
}

/**
 * description promises that file and person names are left out, while withMessages offers to add
 * what was written in the conversation.
 */
const privacy = {
  report: {
    title: 'Sorun bildir',
    description: 'Rapor, başarısız isteğin adımlarını dosya ve kişi adları olmadan içerir.',
    note: 'Ne ters gitti?',
    withMessages: 'Konuşmada yazılanları ekle',
    sent: 'Teşekkürler. Rapor gönderildi.',
    failed: 'Rapor gönderilemedi',
  },
}

/**
 * The constant names become the first part of each lookup path, for example account.update.check.
 */
export default { account, auth, privacy }
