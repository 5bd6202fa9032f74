/**
 * Holds the French wording of the library panel: search, saved presets, text styles, fills,
 * animated items and the direction and pace of a movement. `none` puts the user's query inside
 * French quotation marks, so the caller passes the bare text: "neige" gives « neige ». The group
 * keys, such as from-left, are identifiers and stay in English; the hyphenated ones need their
 * quotes to be valid property names.
 */
export default {
  library: {
    search: 'Rechercher dans la bibliothèque',
    none: 'Aucun résultat pour « {{query}} ».',
    sampleText: 'Votre titre',
    newText: 'Votre texte ici',
    noCut: 'Une transition nécessite deux clips qui se touchent.',
    looks: 'Looks',
    saved: 'Enregistrées',
    save: 'Enregistrer',
    rename: 'Renommer',
    savedFor: 'Enregistre',
    design: 'Modèle',
    textStyles: {
      essential: 'Essentiels',
      broadcast: 'Télévision',
      editorial: 'Éditorial',
      launch: 'Lancement',
      social: 'Réseaux sociaux',
    },
    fills: {
      title: 'Arrière-plans',
      solid: 'Couleur unie',
      gradient: 'Dégradé',
    },
    animated: {
      text: 'Texte',
      motion: 'Clips',
    },
    parts: {
      carried: 'Inclus dans le préréglage',
      left: 'Reste avec le clip',
    },
    direction: 'Direction',
    directions: {
      'from-left': 'Depuis la gauche',
      'from-right': 'Depuis la droite',
      'from-top': 'Depuis le haut',
      'from-bottom': 'Depuis le bas',
    },
    pace: 'Rythme',
    linear: 'Uniforme',
  },
}
