/**
 * Holds the French wording for searching scenes by words, meaning, image or colour. `signals` and
 * `hints` share the same five keys, a short tag and its explanation, so a new signal needs an
 * entry in both. The empty-state texts are sentence fragments: `noCaptionsPrefix` and
 * `noCaptionsSuffix` go around a control, and with `analyze.title` between them they read
 * "Choisissez Décrire avec l’IA sur un clip…". `noMatchesPrefix` ends in "dans" and likewise needs
 * a scope after it. The strong tag pair in `reanalyzing` must stay balanced.
 */
export default {
  sceneBrowser: {
    open: 'Rechercher des scènes',
    close: 'Retour aux ressources',
    results: 'Scènes',
    swatch: 'Scènes de cette couleur',
    mode: {
      label: 'Rechercher par',
      keyword: 'Mots',
      semantic: 'Sens',
    },
    signals: {
      keyword: 'Mots',
      text: 'Sens',
      visual: 'Image',
      palette: 'Couleur',
      top: 'Meilleur',
    },
    hints: {
      keyword: 'La description contient ces mots',
      text: 'La description a un sens proche',
      visual: 'L’image y ressemble',
      palette: 'L’image a cette couleur',
      top: 'Le meilleur résultat',
    },
    banners: {
      downloadingSemanticModel: 'Téléchargement du modèle de recherche…',
      indexingCaptions: 'Indexation des sous-titres · {{current}} sur {{total}}',
      reanalyzing: 'Nouvelle analyse de <strong>{{label}}</strong>…',
    },
    counts: {
      clip_one: '{{count}} clip',
      clip_other: '{{count}} clips',
    },
    scope: {
      scopedTo: 'Recherche dans {{name}}',
      scopedToAll: 'Recherche dans tous les médias',
      allMedia: 'Tous les médias',
    },
    view: {
      list: 'Liste',
      grid: 'Grille',
    },
    empty: {
      noMatchesTitle: 'Aucune scène ne correspond',
      noMatchesPrefix: 'Essayez d’autres mots, ou cherchez dans',
      noCaptionsTitle: 'Aucune scène à rechercher pour le moment',
      noCaptionsPrefix: 'Choisissez',
      noCaptionsSuffix: 'sur un clip pour décrire ce qu’il montre.',
    },
    analyze: {
      title: 'Décrire avec l’IA',
    },
  },
}
