/**
 * Turkish texts for importing numbered images as one video; the description states the rule of
 * three or more images selected together.
 */
export default {
  mediaImport: {
    sequences: 'Numaralı resimleri tek klip olarak içe aktar',
    sequencesDescription:
      'shot_0001.png ve shot_0002.png gibi, birlikte seçilen üç veya daha fazla numaralı resim tek bir video olur.',
    sequenceFps: 'Resim dizilerinin kare hızı',
    projectRate: 'Projeyle aynı',
  },
}
