/**
 * Turkish text for motion tracking, stabilizing and reframing a clip, plus names for the matching
 * history entries. Progress and result messages put the name placeholder first and let the
 * sentence follow it, so “Araba” gives “Araba takip ediliyor”. In steady, mode and crop each keep
 * their own title beside their options.
 */
const tracking = {
  title: 'Hareketi takip et',
  point: 'Bir nokta…',
  object: 'Bir nesne…',
  cutOut: 'Kesilen bölüm',
  remove: '{{name}} takibini sil',
  drawBox: 'Takip edilecek şeyin çevresine bir kutu çizin',
  task: '{{name}} takip ediliyor',
  done: '{{name}} takibi hazır',
  doneHint: 'Bir başlığın veya başka bir katmanın menüsünden bu takibi izletebilirsiniz.',
  clipChanged: 'Klip bu sırada değiştirildi, silindi veya kilitlendi. Yeniden deneyin.',
  stopFollowing: 'İzlemeyi bırak',
  bakeFollow: 'İzlemeyi anahtar karelere dönüştür',
  noScenes: 'Sahne değişimi bulunamadı',
  steady: {
    title: 'Sabitleme',
    start: 'Sabitle',
    measuring: 'Kamera ölçülüyor…',
    task: '{{name}} sabitleniyor',
    strength: 'Güç',
    mode: { title: 'Kamera', smooth: 'Yumuşak hareket', locked: 'Hareketsiz' },
    crop: { title: 'Kenarlar', auto: 'Gizli', none: 'Görünür' },
    remove: 'Sabitlemeyi kaldır',
    solved: 'Bazı katmanlar bu klibin kamerasına göre yerleştirildi ve sabitlenmemiş görüntüye uyuyor.',
  },
  reframe: {
    title: 'Tuvale göre yeniden kadrajla',
    center: 'Ortayı koru',
    faces: 'Yüzleri kadrajda tut',
    track: '{{name}} kadrajda kalsın',
    clicks: 'Tıklamalarda yakınlaş',
    task: '{{name}} yeniden kadrajlanıyor',
  },
  kinds: {
    point: 'Nokta',
    plane: 'Yüzey',
    object: 'Nesne',
    face: 'Yüz',
    hand: 'El',
  },
}

/**
 * Keys here are upper-case action identifiers, not text. Renaming one would break any lookup by
 * that action, so translate only the values.
 */
const history = {
  STABILIZE_CLIP: 'Klibi sabitle',
  REFRAME_CLIP: 'Klibi yeniden kadrajla',
  ZOOM_ON_CURSOR: 'İmlece yakınlaş',
}

/**
 * Both constants become top-level keys, so lookup paths start with tracking or history.
 */
export default { tracking, history }
