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
  clipGone: 'Klip, takip sırasında silindi veya kilitlendi.',
  stopFollowing: 'İzlemeyi bırak',
  bakeFollow: 'İzlemeyi anahtar karelere dönüştür',
  kinds: {
    point: 'Nokta',
    plane: 'Yüzey',
    object: 'Nesne',
    face: 'Yüz',
    hand: 'El',
  },
}

export default { tracking }
