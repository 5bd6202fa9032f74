/**
 * Texts for turning numbered stills into one video clip, which takes three or more files chosen
 * together.
 */
export default {
  mediaImport: {
    sequences: 'Importar imagens numeradas como um só clipe',
    sequencesDescription:
      'Três ou mais imagens numeradas escolhidas juntas, como shot_0001.png e shot_0002.png, viram um vídeo.',
    sequenceFps: 'Taxa de quadros das sequências de imagens',
    projectRate: 'A mesma do projeto',
  },
}
