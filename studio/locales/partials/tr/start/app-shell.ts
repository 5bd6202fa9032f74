/**
 * Turkish texts for app updates, from the check to the restart. The readyVersion text needs a
 * version number, so 2.1 gives "Sürüm 2.1 indirildi", while ready says the same without one.
 * Reloading is offered both with and without saving.
 */
export default {
  appShell: {
    newVersionAvailable: 'Quobrix Studio’nun yeni bir sürümü var.',
    saveAndReload: 'Kaydet ve yeniden yükle',
    reloadWithoutSaving: 'Kaydetmeden yeniden yükle',
    update: {
      checking: 'Güncellemeler denetleniyor…',
      downloading: 'Güncelleme indiriliyor. Çalışmaya devam edebilirsiniz.',
      readyVersion: 'Sürüm {{version}} indirildi. Yüklemek için yeniden başlatın.',
      ready: 'Bir güncelleme indirildi. Yüklemek için yeniden başlatın.',
      upToDate: 'Güncel. Son denetim: {{time}}.',
      automatic: 'Güncellemeler otomatik denetlenir.',
      off: 'Otomatik güncellemeler kapalı.',
      restart: 'Güncellemek için yeniden başlat',
    },
  },
}
