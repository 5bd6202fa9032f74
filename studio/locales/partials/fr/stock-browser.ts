/**
 * Labels the French stock media search. The kinds entries are lower case because they fit into
 * addToTimeline: video with id 42 gives "Ajouter la vidéo de stock 42 à la timeline". The article
 * "la" suits both nouns; a masculine kind would need other wording.
 */
export default {
  stockBrowser: {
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
  },
}
