/**
 * French wording for importing numbered images as one clip and choosing its frame rate. The
 * minimum of three images is written into the text, so it must follow the importer's threshold.
 */
export default {
  mediaImport: {
    sequences: 'Importer les images numérotées comme un seul clip',
    sequencesDescription:
      'Trois images numérotées ou plus choisies ensemble, comme shot_0001.png et shot_0002.png, forment une vidéo.',
    sequenceFps: 'Cadence des séquences d’images',
    projectRate: 'Celle du projet',
  },
}
