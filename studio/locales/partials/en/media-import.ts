/**
 * Texts for importing numbered pictures as one clip. The threshold of three is written into the
 * description, so it must match the importer's own limit.
 */
export default {
  mediaImport: {
    sequences: 'Import numbered pictures as one clip',
    sequencesDescription:
      'Three or more numbered pictures chosen together, such as shot_0001.png and shot_0002.png, become one video.',
    sequenceFps: 'Frame rate of picture sequences',
    projectRate: 'Same as the project',
  },
}
