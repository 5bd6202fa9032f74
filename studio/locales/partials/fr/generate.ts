/**
 * Holds the French wording for generating media with AI, both in the prompt panel and in the
 * action menu of existing media. `make` is the variant of `generate` that shows a price, as in
 * "Générer · 0,20 €" when `price` is "0,20 €". The privacy text makes a promise about when data
 * leaves the device, so it has to change if that behaviour does.
 */
export const editor = {
  generate: {
    open: 'Générer avec l’IA',
    modes: { image: 'Image', video: 'Vidéo', audio: 'Audio', voice: 'Voix' },
    generate: 'Générer',
    make: 'Générer · {{price}}',
    retry: 'Réessayer',
    loadingModels: 'Chargement des modèles…',
    switchedOff: 'Ce modèle est momentanément indisponible.',
    privacy:
      'Votre prompt et vos pièces jointes ne quittent cet appareil que lorsque vous cliquez sur Générer. Le résultat est placé sur la timeline, à la tête de lecture, et dans les médias de ce projet.',
    ask: 'Générer ceci avec {{model}} : {{prompt}}',
    actions: {
      menu: 'Générer avec l’IA',
      animate: 'Animer en vidéo',
      edit: 'Modifier avec un prompt',
      removeBackground: 'Supprimer l’arrière-plan',
      upscale: 'Agrandir avec l’IA',
      animateFrame: 'Animer l’image à la tête de lecture',
    },
  },
}

/**
 * The named and default exports share one object, so an edit to the constant reaches importers of
 * either.
 */
export default { editor }
