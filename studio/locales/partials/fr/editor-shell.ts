/**
 * French wording for the editor's surroundings: keyboard shortcuts, background job results, empty
 * states, 3D scene settings, media upkeep and level meters. Several top-level keys here are shared
 * with sibling French partials: account with account.ts, backgroundTasks with background-tasks.ts,
 * and editor with color-panel.ts and create-tools.ts. Each partial holds different branches, so
 * they need a deep merge; here account.tabs brings just keyboard, and a shallow one would drop the
 * other tabs.
 */
const account = { tabs: { keyboard: 'Clavier' } }

const projects = {
  settings: {
    hotkeys: {
      search: 'Rechercher une commande ou une touche',
      import: 'Importer un préréglage…',
      importFailed: '« {{name}} » n’a pas pu être importé',
      importFailedHint: 'Choisissez un fichier de raccourcis clavier au format JSON.',
      resetAll: 'Tout réinitialiser',
      groups: 'Groupes',
      all: 'Toutes les commandes',
      noMatches: 'Aucune commande ne correspond.',
      pressKey: 'Appuyez sur les nouvelles touches…',
      reset: 'Réinitialiser {{name}}',
      clear: 'Retirer les touches de {{name}}',
      taken: '{{keys}} appartient déjà à « {{name}} ».',
      replace: 'Remplacer',
      keyboardHint:
        'Appuyez sur une touche pour trouver sa commande, ou sur un modificateur pour voir ce que font les touches avec lui.',
      sections: {
        project: 'Projet',
        view: 'Affichage',
        playback: 'Lecture',
        tools: 'Outils et timeline',
        editing: 'Montage',
        markers: 'Marqueurs et plage',
        keyframes: 'Images clés',
      },
    },
  },
}

/**
 * Tells apart a finished result that was added from one that could not be, with keepsTrying and
 * openProject as follow-ups. The neverReached text says nothing was charged, so it belongs only to
 * jobs that never arrived.
 */
const backgroundTasks = {
  neverReached: 'Cette tâche n’est jamais parvenue à Quobrix : rien n’a été facturé.',
  readyTitle: '{{title}} est prêt',
  readyNotAdded: '{{title}} est prêt mais n’a pas pu être ajouté',
  keepsTrying: 'Quobrix réessaie tant que ce projet est ouvert.',
  openProject: 'Ouvrez son projet pour l’ajouter.',
  savedToAssets: 'Enregistré dans les médias de ce projet.',
}

/**
 * Titles and their options share a group, so none under toneMapping and none under defaultLighting
 * can differ: "Aucun" agrees with a masculine noun, "Aucune" with "Lumière". The names ACES and
 * AgX are those of tone mapping methods and stay as they are.
 */
const editor = {
  emptyProject: {
    title: 'Commencer le montage',
    addMedia: 'Ajouter des médias',
    addText: 'Ajouter du texte',
  },
  panels: { layers: 'Calques' },
  layerTree: { empty: 'Aucun calque pour l’instant.' },
  canvasPanel: {
    controls: 'Contrôles',
    renameControl: 'Renommer {{name}}',
    scene3d: {
      title: 'Scène 3D',
      exposure: 'Exposition',
      toneMapping: { title: 'Mappage des tons', none: 'Aucun', aces: 'ACES', agx: 'AgX', neutral: 'Neutre' },
      defaultLighting: { title: 'Lumière', studio: 'Studio', none: 'Aucune' },
      shadowQuality: { title: 'Ombres', low: 'Basse', medium: 'Moyenne', high: 'Haute' },
      bloom: {
        title: 'Halo lumineux',
        hint: 'Les zones claires de la scène rayonnent.',
        intensity: 'Intensité',
        threshold: 'Seuil',
        radius: 'Rayon',
      },
      ambientOcclusion: {
        title: 'Occlusion',
        hint: 'Les angles et les points de contact sont plus sombres.',
        intensity: 'Intensité',
        radius: 'Rayon',
      },
    },
  },
}

/**
 * The outcome texts take the name of the action just run, giving "Vider les caches : terminé". The
 * colon keeps the phrase correct after an infinitive, with no agreement to work out.
 */
const settings = {
  maintenance: {
    title: 'Entretien des médias',
    clearCaches: 'Vider les caches',
    clearProxies: 'Supprimer les proxys',
    regenerateThumbnails: 'Refaire les vignettes',
    success: '{{action}} : terminé',
    partial: '{{action}} : terminé en partie',
    failure: '{{action}} : échec',
  },
}

/**
 * Label for the level of the sound output.
 */
const player = { outputLevel: 'Niveau de sortie' }

/**
 * The level label and the width reset belong to a track's header.
 */
const timeline = { trackHeader: { level: 'Niveau', resetWidth: 'Rétablir la largeur' } }

/**
 * Exports the groups by name, keeping the nesting that lookups rely on.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }
