/**
 * Holds the French wording for media maintenance and its results. Messages put the action's label
 * before a colon, as in "Vider les caches : terminé", which avoids having to conjugate or agree
 * with it. Failures follow the same idea: "Échecs : 2" needs no plural, because `count` already
 * settles the form of "élément". `detail` is attached directly to that word, so its value must
 * bring its own space or punctuation, or be empty.
 */
export default {
  settings: {
    maintenance: {
      title: 'Entretien des médias',
      clearCaches: 'Vider les caches',
      clearProxies: 'Supprimer les proxys',
      regenerateThumbnails: 'Refaire les vignettes',
      success: '{{action}} : terminé',
      partial: '{{action}} : terminé en partie',
      failure: '{{action}} : échec',
    },
    feedback: {
      filesMissing: 'Les fichiers de ces médias sont introuvables : {{names}}.',
      noMediaNeededUpdating: 'Aucun média n’avait besoin d’une mise à jour.',
      completedForItems_one: '{{action}} : {{count}} élément traité.',
      completedForItems_other: '{{action}} : {{count}} éléments traités.',
      couldntProcessItems_one: '{{action}} : échec pour {{count}} élément{{detail}}',
      couldntProcessItems_other: '{{action}} : échec pour {{count}} éléments{{detail}}',
      partialOutcome: '{{action}} : {{succeeded}} sur {{total}} traités. Échecs : {{failed}}',
    },
    toasts: {
      itemsUpdated_one: '{{count}} élément a été mis à jour',
      itemsUpdated_other: '{{count}} éléments ont été mis à jour',
      itemsUpdatedFailed_one: '{{count}} élément a été mis à jour. Échecs : {{failed}}',
      itemsUpdatedFailed_other: '{{count}} éléments ont été mis à jour. Échecs : {{failed}}',
    },
  },
}
