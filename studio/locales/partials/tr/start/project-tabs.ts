/**
 * Turkish labels for the open-project tabs and the dialog shown on leaving a project. That dialog
 * also covers switching sequences: sequenceTitle and sequenceConfirm replace title and confirm,
 * while saved and stay are worded to fit both cases.
 */
export default {
  projectTabs: {
    label: 'Açık projeler',
    home: 'Ana sayfa',
    newProject: 'Yeni proje',
    rename: 'Projeyi yeniden adlandır',
    closeTab: 'Sekmeyi kapat',
    closeOthers: 'Diğer sekmeleri kapat',
    closeRight: 'Sağdaki sekmeleri kapat',
    reopen: 'Kapatılan sekmeyi yeniden aç',
    openFailed: 'Bu proje açılamadı',
    saveFailed: '“{{name}}” kaydedilemedi',
    leave: {
      title: 'Bu projeden şimdi çıkılsın mı?',
      sequenceTitle: 'Sekans şimdi değiştirilsin mi?',
      saved: 'Düzenlemeleriniz her durumda kaydedilir.',
      stay: 'Burada kal',
      confirm: 'Yine de çık',
      sequenceConfirm: 'Yine de değiştir',
      assistant: {
        title: 'Asistan hâlâ çalışıyor',
        description: 'Ayrılırsanız geçerli isteği durur. Konuşma saklanır.',
      },
    },
  },
}
