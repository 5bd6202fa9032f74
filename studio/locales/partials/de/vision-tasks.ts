/**
 * Names the matte, depth and object removal tasks in German.
 */
export default {
  visionTasks: {
    matte: 'Motivmaske',
    depth: 'Tiefenkarte',
    fill: 'Objekt entfernen',
  },
}
