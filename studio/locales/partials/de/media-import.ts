/**
 * Holds German texts for importing numbered images as one clip; the description states a minimum
 * of three images.
 */
export default {
  mediaImport: {
    sequences: 'Nummerierte Bilder als einen Clip importieren',
    sequencesDescription:
      'Wählst du drei oder mehr nummerierte Bilder zusammen aus, etwa shot_0001.png und shot_0002.png, wird daraus ein Video.',
    sequenceFps: 'Bildrate von Bildsequenzen',
    projectRate: 'Wie das Projekt',
  },
}
