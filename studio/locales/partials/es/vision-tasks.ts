/**
 * Spanish names for three image analysis jobs, written as nouns.
 */
export default {
  visionTasks: {
    matte: 'Mate del sujeto',
    depth: 'Mapa de profundidad',
    fill: 'Eliminación de objeto',
  },
}
