/**
 * Names three background vision jobs in French, keyed by task.
 */
export default {
  visionTasks: {
    matte: 'Cache du sujet',
    depth: 'Carte de profondeur',
    fill: 'Suppression d’objet',
  },
}
