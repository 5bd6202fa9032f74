/**
 * Holds the French wording for browsing Lottie animations page by page and adding them to the
 * media. `goToPage` and `ofTotal` are fragments of one phrase, so with a page number between them
 * and a total of 12 they read "Page 3 sur 12". The license tag pair in `attributionNote` marks the
 * words to render as a link or style and must stay balanced.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Rechercher des animations',
    categories: {
      featured: 'À la une',
      popular: 'Populaires',
      recent: 'Récentes',
    },
    addToMedia: 'Ajouter aux médias',
    added: 'Ajoutée',
    importFailed: 'Échec de l’importation. Cliquez pour réessayer.',
    by: 'par {{author}}',
    empty: 'Aucune animation ne correspond',
    error: 'Impossible de charger les animations',
    retry: 'Réessayer',
    previous: 'Page précédente',
    next: 'Page suivante',
    goToPage: 'Page',
    ofTotal: 'sur {{total}}',
    attributionNote:
      'Animations gratuites de LottieFiles sous <license>Lottie Simple License</license>. Merci de créditer l’auteur lors de la publication.',
  },
}
