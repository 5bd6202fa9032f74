/**
 * Japanese text for importing numbered images as one clip; the description states the three-image
 * minimum.
 */
export default {
  mediaImport: {
    sequences: '連番画像を1つのクリップとして読み込む',
    sequencesDescription:
      'shot_0001.pngとshot_0002.pngのような連番画像を3枚以上まとめて選択すると、1本のビデオになります。',
    sequenceFps: '連番画像のフレームレート',
    projectRate: 'プロジェクトと同じ',
  },
}
