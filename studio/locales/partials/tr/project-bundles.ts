/**
 * Turkish texts for opening an exported project and for exporting one, including the stages of the
 * import and the outcome of the export. Names stand in quotes with the case ending on a later
 * word, so any name fits: "Film" gives “Film” dışa aktarıldı. The doneWithout forms report success
 * with {{count}} files left out because they were not found.
 */
const projects = {
  import: {
    open: 'Dışa aktarılmış projeyi aç…',
    title: 'Dışa aktarılmış projeyi aç',
    hint: 'Medyası, seçtiğiniz klasöre çıkarılır.',
    file: 'Proje dosyası',
    chooseFile: 'Dosya seç…',
    folder: 'Hedef',
    chooseFolder: 'Klasör seç…',
    projectsFolder: 'Oradaki “{{folder}}” klasörüne koy',
    start: 'Projeyi içe aktar',
    stages: {
      validating: 'Dosya denetleniyor…',
      media: 'Medya çıkarılıyor…',
      project: 'Proje geri yükleniyor…',
    },
  },
  export: {
    action: 'Projeyi dışa aktar…',
    running: '“{{name}}” dışa aktarılıyor…',
    done: '“{{name}}” dışa aktarıldı',
    doneWithout_one: '“{{name}}”, bulunamayan {{count}} dosya olmadan dışa aktarıldı',
    doneWithout_other: '“{{name}}”, bulunamayan {{count}} dosya olmadan dışa aktarıldı',
    failed: 'Proje dışa aktarılamadı',
    fileKind: 'Quobrix projesi',
  },
}

export default { projects }
