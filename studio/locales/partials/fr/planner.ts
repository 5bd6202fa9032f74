/**
 * Holds the French wording of the video planner, from an empty plan through editing and approval
 * to building. `changeDraft` ends in a space on purpose: it is the start of a message, and text
 * typed after it would otherwise touch the colon. `totalOf` is the form of `total` for a known
 * balance. `script.description` takes a count for the plural and a `length` that arrives already
 * formatted, so 3 and "45 s" give "3 scènes, 45 s". `unpriced` and `bpm` have a single form
 * because their words do not change with the number. Keys such as built-in and code-layer are
 * identifiers.
 */
export default {
  planner: {
    planViewLabel: 'Plan',
    back: 'Retour au plan',
    unpriced: '{{count}} sans prix pour le moment',
    approving: 'Approbation…',
    card: {
      total: 'Environ {{count}} crédits au total',
      totalOf: 'Environ {{count}} crédits au total sur {{balance}}',
      building: 'Création · {{ready}} sur {{total}} prêts',
      change: 'Modifier par chat',
      changeDraft: 'Modifier le plan : ',
      run: 'Lancer le plan',
    },
    tabsLabel: 'Plan et montage',
    tabs: {
      plan: 'Plan',
      editor: 'Éditeur',
    },
    editor: {
      loading: 'L’éditeur est en cours de chargement',
    },
    phase: {
      planning: 'Planification',
      building: 'Création',
      built: 'Terminé',
    },
    brief: {
      goal: 'Objectif',
      audience: 'Public',
      look: 'Style visuel',
      voice: 'Voix',
      music: 'Musique',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: 'Votre propre voix',
      none: 'Sans voix',
    },
    voice: {
      play: 'Écouter un extrait de {{name}}',
      stop: 'Arrêter l’extrait de {{name}}',
      failed: 'Impossible de lire l’extrait',
    },
    music: {
      'built-in': 'Musique intégrée',
      generated: 'Musique générée',
      library: 'Depuis vos médias',
      none: 'Sans musique',
    },
    pacing: {
      calm: 'Calme',
      steady: 'Régulier',
      brisk: 'Rapide',
    },
    script: {
      description_one: '{{count}} scène, {{length}}',
      description_other: '{{count}} scènes, {{length}}',
      target: 'sur {{count}} s',
      voice: 'Voix',
      narration: 'Narration de la scène {{number}}',
      noNarration: 'Pas de narration',
      onScreen: 'À l’écran',
      speed: '{{number}} mots/s',
    },
    direction: {
      planVoice: 'Comme dans le plan : {{name}}',
      pace: 'Rythme',
      paceOf: 'Rythme de la scène {{number}}',
      planPace: 'Comme dans le plan : {{pace}}',
    },
    none: {
      title: 'Pas encore de plan',
      text: 'Demandez une vidéo à l’assistant : son plan apparaît ici scène par scène, pour que vous le modifiiez et l’approuviez.',
    },
    visual: {
      footage: 'Rushes',
      stock: 'Images d’archive',
      generated: 'Généré',
      avatar: 'Présentateur',
      'code-layer': 'Graphisme',
    },
    comment: {
      add: 'Commenter',
      label: 'Commentaire sur les mots sélectionnés',
      placeholder: 'Que faut-il changer ?',
      refused:
        'Ce plan compte déjà {{count}} commentaires ouverts. Demandez d’abord à l’assistant d’en traiter quelques-uns.',
    },
    sources: {
      label: 'Sources',
    },
    wordings: {
      narration: 'Autres mots à dire',
      onScreenText: 'Autres mots à l’écran',
      beat: 'Autres noms pour la scène',
    },
    outlines: {
      title: 'Trames au choix',
      take: 'Utiliser « {{title}} »',
      use: 'Utiliser cette trame',
    },
    state: {
      making: 'En cours',
      queued: 'En attente',
      ready: 'Prêt',
      failed: 'Échec',
    },
    summary: {
      approve: 'Approuver et créer',
      approveHint: 'L’agent crée la vidéo scène par scène. Vous pourrez encore tout modifier.',
      connecting: 'Connexion à l’agent…',
      material: 'Éléments',
      versions: 'Versions',
      restore: 'Revenir à la version {{version}}',
      current: 'Actuelle',
    },
    dock: {
      label: 'Suggestions',
      suggestions: {
        shorter: 'Raccourcir',
        hook: 'Renforcer l’accroche',
        simpler: 'Simplifier le vocabulaire',
        faster: 'Accélérer le rythme',
      },
    },
  },
}
