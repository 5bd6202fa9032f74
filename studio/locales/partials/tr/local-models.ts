/**
 * Turkish texts for AI models that run on the device: what each one is for, its download, its
 * removal and its current state. The size comes before the verb, as Turkish word order wants, so a
 * size of 90 MB gives "90 MB indir" for downloading and "90 MB sil" for deleting. Deleting removes
 * the download, while unload speaks of emptying a loaded model, so the two verbs must stay
 * distinct.
 */
export default {
  localModels: {
    title: 'Yerel yapay zekâ',
    downloadingTitle: 'Yapay zekâ indiriliyor',
    description:
      'Bu modeller çekimlerinizi bu cihazda tanımlar ve bulur. Düzenlediğiniz hiçbir şey cihazdan çıkmaz.',
    models: {
      lfm: {
        label: 'Video anlama',
        purpose: 'Örnek karelerin açıklamaları',
      },
      clip: {
        label: 'Görsel arama',
        purpose: 'Benzer çekimleri bulun',
      },
      minilm: {
        label: 'Metin araması',
        purpose: 'Benzer açıklamaları bulun',
      },
    },
    ready: 'Hazır',
    checking: 'Denetleniyor…',
    download: '{{size}} indir',
    remove: '{{size}} sil',
    stop: 'Durdur',
    hide: 'Arka planda sürdür',
    done: 'Bitti',
    automatic: 'Yeni çekimleri kendiliğinden tanımla',
    loaded: 'Yüklü modeller',
    unload: '{{name}} modelini boşalt',
    unloadAll: 'Tümünü boşalt',
    states: {
      loading: 'Yükleniyor',
      downloading: 'İndiriliyor',
      preparing: 'Hazırlanıyor',
      ready: 'Hazır',
      running: 'Çalışıyor',
      error: 'Başarısız',
    },
  },
}
