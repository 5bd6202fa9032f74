/**
 * Holds short French words for general actions, shared under one common key.
 */
export default {
  common: {
    cancel: 'Annuler',
    close: 'Fermer',
    color: 'Couleur',
    delete: 'Supprimer',
    mixed: 'Mixte',
    more: 'Plus',
    retry: 'Réessayer',
    tryAgain: 'Veuillez réessayer.',
    apply: 'Appliquer',
  },
}
