/**
 * Turkish texts for app-wide notices, pages that fail to load and copies of a project. The cause
 * texts each pair a reason with what the user can do or should know, such as reconnecting the
 * folder after lost permission. The not-found texts also reassure the user that the other projects
 * are still in place. The key copyFailed occurs twice: inside routeError it concerns the error
 * details, outside it concerns the project copy. The storageFull, causeDamaged and outer
 * copyFailed texts also stand in failures.ts, so keep both wordings in step.
 */
export default {
  app: {
    notices: 'Bildirimler',
    routeError: {
      causeDamaged:
        'Bu projenin bir dosyası hasarlı ve okunamıyor. Dosyayı bir yedekten geri koyun veya projeyi çöp kutusuna taşıyın.',
      title: 'Bir şeyler ters gitti',
      description: 'Quobrix Studio bu sayfanın yüklenmesini tamamlayamadı.',
      projectNotFoundTitle: 'Bu proje bulunamıyor',
      projectNotFoundDescription:
        'Taşınmış veya silinmiş ya da bağlantı eski olabilir. Çalışma alanınızdaki diğer projeler yerinde duruyor.',
      pageNotFoundTitle: 'Bu sayfa yok',
      pageNotFoundDescription:
        'Adres yanlış yazılmış veya bağlantı eski olabilir. Projeleriniz yerinde duruyor.',
      backToProjects: 'Projelere dön',
      supportHint: 'Yardıma ihtiyacınız varsa hata ayrıntılarını kopyalayıp geliştiricilere gönderin.',
      copyDetails: 'Hata ayrıntılarını kopyala',
      detailsCopied: 'Hata ayrıntıları kopyalandı',
      copyFailed: 'Hata ayrıntıları kopyalanamadı',
      causePermission:
        'Quobrix Studio’nun çalışma alanı klasörünü kullanma izni kalktı. Klasörü yeniden bağlayın ya da başka bir klasör seçin.',
      causeMissing:
        'Çalışma alanı klasörü bulunamıyor. Taşınmış, yeniden adlandırılmış ya da silinmiş olabilir.',
      causeUnsupported:
        'Çalışma alanı klasörü, Quobrix Studio’nun ihtiyaç duyduğu her şeyi desteklemeyen bir sürücüde. Bulutla eşitlenen klasörlerde ve ağ klasörlerinde bu sık görülür. Yerel diskteki bir klasör genellikle sorunu çözer.',
    },
    errorBoundary: {
      appError: 'Quobrix Studio bir sorunla karşılaştı',
      featureError: 'Burada bir şeyler ters gitti',
      componentError: 'Bu bölüm gösterilemedi',
      unexpectedError: 'Beklenmeyen bir hata oluştu.',
      tryAgain: 'Yeniden dene',
      reloadPage: 'Sayfayı yeniden yükle',
    },
    projectSaveFailed: 'Proje kaydedilemedi',
    storageFull: 'Yer kalmadı. Diskte yer açın veya hiçbir projenin ihtiyaç duymadığı medyayı silin.',
    copyRunning: '“{{name}}” kopyalanıyor…',
    copyDone: '“{{name}}”, “{{folder}}” klasörüne kaydedildi',
    copyFailed: 'Kopya kaydedilemedi',
  },
}
