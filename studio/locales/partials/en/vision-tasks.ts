/**
 * English names for three vision jobs: matte, depth map and object removal.
 */
export default {
  visionTasks: {
    matte: 'Subject matte',
    depth: 'Depth map',
    fill: 'Object removal',
  },
}
