export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Rechercher des animations',
  clearSearch: 'Effacer la recherche',
  categories: { featured: 'À la une', popular: 'Populaires', recent: 'Récentes' },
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
}

export const stockBrowser = {
  search: 'Rechercher sur Pexels',
  kind: 'Type de recherche',
  videos: 'Vidéos',
  photos: 'Photos',
  kinds: {
    video: 'vidéo',
    image: 'photo',
  },
  addToTimeline: 'Ajouter la {{kind}} de stock {{id}} à la timeline',
  loading: 'Recherche…',
  empty: 'Aucun résultat',
  error: 'La recherche a échoué',
  more: 'Afficher plus',
  credit: 'Vidéos et photos fournies par Pexels',
  adding: '{{label}} : ajout à la timeline…',
  added: '{{label}} : ajout terminé',
}

export default { lottieBrowser, stockBrowser }
