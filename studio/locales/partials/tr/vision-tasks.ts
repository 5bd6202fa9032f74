/**
 * Turkish names for the matte, depth map and object removal tasks.
 */
export default {
  visionTasks: {
    matte: 'Özne matı',
    depth: 'Derinlik haritası',
    fill: 'Nesne kaldırma',
  },
}
