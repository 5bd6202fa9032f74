/**
 * French wording for creating presenter videos, applying animations and turning generated motion
 * into keyframes. The three ask texts are whole requests built from the user's choices: ask names
 * a presenter and a voice, askPicture starts from an image, and askAudio needs an audio file but
 * no script. The script comes last, after the colon, so a long one doesn't break the sentence. In
 * animatePresets, each refusal has its own text, telling a clip that is too short from one whose
 * transition leaves no room or whose type doesn't fit.
 */
export const editor = {
  create: {
    working: 'En cours…',
    failed: 'L’opération a échoué. Réessayez.',
    askInstead: 'Demander plutôt à l’assistant',
    avatar: {
      choose: 'Choisir un présentateur',
      upload: 'Importer',
      uploadFailed: 'Impossible d’utiliser ce fichier ici.',
      script: 'Texte du présentateur',
      placeholder: 'Écrivez ce que dit le présentateur…',
      audioField: 'Ce qu’il dit',
      pickAudio: 'Choisir un fichier audio dans les médias',
      noAudio: 'Aucun audio dans les médias pour le moment',
      ask: 'Faire présenter ce script par {{presenter}} avec la voix {{voice}} : {{script}}',
      askPicture:
        'Créer une vidéo d’avatar à partir de l’image {{picture}}, qui présente ce script avec la voix {{voice}} : {{script}}',
      askAudio: 'Créer une vidéo d’avatar où {{presenter}} prononce le fichier audio {{audio}}',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Rechercher des animations',
    clearSearch: 'Effacer la recherche',
    appliedToast: '{{name}} : animation appliquée',
    transitionBlocked: 'La transition du clip ne laisse pas de place à cette animation.',
    noRoom: 'Le clip est trop court pour cette animation.',
    groupStates: 'Ce groupe est animé par ses états. Animez plutôt un calque du groupe.',
    applyFailed: 'Impossible d’appliquer l’animation.',
    saveFailed: 'Impossible d’enregistrer l’animation',
    selectClipFirst: 'Sélectionnez d’abord un clip',
    incompatibleType: 'Cette animation est prévue pour un autre type de clip : {{type}}.',
    incompatibleProperty: 'Le clip n’a pas l’une des propriétés qu’anime cette animation.',
  },
  animateStages: {
    presetParameters: 'Réglages',
    presetParametersHint: 'Ils modifient l’animation sélectionnée.',
  },
  motionGenerator: {
    duration: 'Durée',
    intensity: 'Intensité',
    bakeConfirmTitle: 'Convertir ce mouvement en images clés ?',
    bakeConfirmDescription:
      'Vous pourrez modifier chaque image clé, mais les réglages du mouvement généré ne s’appliqueront plus.',
    bakeConfirmAction: 'Créer les images clés',
  },
}

/**
 * Exported under editor, whose other branches come from color-panel.ts and editor-shell.ts.
 */
export default { editor }
