/**
 * Turkish text for choosing where projects are stored, either in this browser or in a folder, and
 * for moving them between the two. Keys ending in _one and _other are plural forms picked by
 * count. For bringAlong, a count of 1 gives “Bu tarayıcıdaki projeyi de taşı” with no number,
 * while 3 gives “Bu tarayıcıdaki 3 projeyi de taşı”. The browserFacts forms differ in the verb
 * ending instead. Wording must keep apart forgetting a folder, which leaves it untouched, and
 * clearing browser data, which deletes the projects stored there.
 */
export default {
  workspaces: {
    title: 'Projelerinizin saklandığı yer',
    text: 'Kendi klasörünüzde onları görebilir, kopyalayabilir ve yedekleyebilirsiniz.',
    browser: 'Bu tarayıcı',
    browserFacts_one: '{{count}} proje. Tarayıcı verileri temizlenirse silinir.',
    browserFacts_other: '{{count}} proje. Tarayıcı verileri temizlenirse silinirler.',
    browserEmpty: 'Proje yok',
    chosen: 'Klasör, seçildi: {{time}}',
    isOpen: 'Açık',
    choose: 'Klasör seç…',
    forget: '{{name}} klasörünü listeden kaldır',
    forgetHint: 'Listeden kaldır. Klasör olduğu gibi kalır.',
    bringAlong_one: 'Bu tarayıcıdaki projeyi de taşı',
    bringAlong_other: 'Bu tarayıcıdaki {{count}} projeyi de taşı',
    bringHere: 'Buraya taşı',
    copyHere: 'Bir klasörden proje kopyala…',
    copyHint:
      'Tarayıcınızdaki Studio projeleri için: önce orada onlara bir klasör seçin, sonra burada o klasörü seçin. Orada da kalırlar.',
    noneInFolder: '“{{name}}” içinde tarayıcınızdaki Studio’ya ait proje yok.',
    moving: 'Projeleriniz taşınıyor',
    moved_one: '{{count}} proje artık “{{name}}” klasöründe',
    moved_other: '{{count}} proje artık “{{name}}” klasöründe',
    someLeft_one: '{{count}} proje hâlâ bu tarayıcıda',
    someLeft_other: '{{count}} proje hâlâ bu tarayıcıda',
    moveFailed: 'Projeleriniz hâlâ bu tarayıcıda',
    otherVersion: 'Klasörde bunun başka bir sürümü zaten var. İkisini de açın ve size gerekeni saklayın.',
    refused:
      'Studio “{{name}}” klasörünü kullanamıyor. Klasörü yeniden seçip erişime izin verin ya da başka bir klasör seçin.',
    noFolders:
      'Bu tarayıcı klasör açamadığı için projeleriniz onun kendi depolama alanında kalır. Chrome veya Edge’de kendi klasörünüzde durabilirler.',
    accessLost: {
      title: 'Studio artık “{{name}}” klasörünü kullanamıyor',
      text: 'Yeniden izin verene kadar hiçbir şey kaydedilemez.',
    },
  },
}
