/**
 * Words the import of numbered images as one clip; the description states the condition, three or
 * more images chosen at once.
 */
export default {
  mediaImport: {
    sequences: 'Importar imágenes numeradas como un solo clip',
    sequencesDescription:
      'Tres o más imágenes numeradas elegidas a la vez, como shot_0001.png y shot_0002.png, se convierten en un vídeo.',
    sequenceFps: 'Velocidad de fotogramas de las secuencias de imágenes',
    projectRate: 'La del proyecto',
  },
}
