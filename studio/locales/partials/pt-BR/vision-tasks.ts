/**
 * Brazilian Portuguese names for three image tasks: subject matte, depth map and object removal.
 */
export default {
  visionTasks: {
    matte: 'Matte do assunto',
    depth: 'Mapa de profundidade',
    fill: 'Remoção de objeto',
  },
}
