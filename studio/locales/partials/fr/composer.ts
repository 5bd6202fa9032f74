/**
 * French wording for the box where a request is written, the quick tools beside it and the choice
 * of run mode. In composer, each chip shows one setting of the request: choose supplies the prompt
 * for an unset one, while change and remove name the setting being acted on. With label "Voix" and
 * value "Alice", change reads "Voix : Alice. Modifier". The script choice separates text the agent
 * writes from text the presenter speaks word for word. The noAgent texts distinguish a desktop
 * without a configured agent from the web, where agents don't run, and both can fall back on quick
 * tools.
 */
export const composer = {
  add: 'Ajouter un réglage',
  settings: 'Réglages',
  chips: {
    label: 'Réglages de cette demande',
    change: '{{label}} : {{value}}. Modifier',
    remove: 'Retirer : {{label}}',
    choose: {
      length: 'Choisir une durée',
      frame: 'Choisir un format d’image',
      language: 'Choisir une langue',
      avatar: 'Choisir un présentateur',
      voice: 'Choisir une voix',
      look: 'Choisir un style de sous-titres',
      blueprint: 'Choisir un modèle',
      workflow: 'Choisir un workflow',
      series: 'Choisir une série',
    },
    about: 'Environ {{length}}',
    original: 'Original',
    originalHint: 'Conserve le format d’image de vos rushes',
    series: 'Partir d’une série',
    script: {
      label: 'Script',
      agent: 'L’agent l’écrit',
      agentHint: 'À partir de votre demande',
      mine: 'Je l’écris',
      mineHint: 'Le présentateur dit exactement votre texte',
      change: 'Script : {{value}}. Modifier',
    },
  },
  sends: 'Ce qui est envoyé',
  sendsTo: 'Envoyé à {{agent}} en mode {{mode}}',
  blueprintsLabel: 'Modèles de départ',
  workflows: 'Workflows',
  allWorkflows: 'Tous les workflows',
  noAgent: {
    desktop: 'Aucun agent n’est encore configuré sur cet ordinateur.',
    web: 'Les agents fonctionnent dans l’application de bureau.',
    guide: 'Configurer un agent',
    check: 'Vérifier à nouveau',
    checking: 'Vérification…',
    quickHint: 'Les outils rapides fonctionnent sans agent.',
    useQuick: 'Utiliser les outils rapides',
  },
}

/**
 * French wording for tasks that run without the agent. The keys blank, captions, transcribe,
 * avatar, voiceover and music repeat in tools, running and done, so one tool key finds its name,
 * progress text and closing text; a new tool needs an entry in all three. The notes group covers
 * just captions, transcribe and voiceover, and blank has no run label, so code reading those must
 * allow for absence. The priced text joins a button label to its cost: "Transcrire" and "3
 * crédits" give "Transcrire · 3 crédits". In stopped, {{reason}} follows a colon and should read
 * well there.
 */
export const quickTools = {
  heading: 'Outils rapides',
  intro: 'Une seule tâche, tout de suite. Sans rien demander à l’agent.',
  introNoAgent: 'Une seule tâche, tout de suite. Ils fonctionnent sans agent.',
  label: 'Outils rapides',
  tools: {
    blank: { title: 'Projet vide', description: 'Une timeline vide au format d’image de votre choix.' },
    captions: {
      title: 'Sous-titres',
      description: 'Affichez les paroles sur une vidéo.',
      run: 'Ajouter des sous-titres',
    },
    transcribe: {
      title: 'Transcription',
      description: 'Convertissez la parole en texte, puis montez à partir du texte.',
      run: 'Transcrire',
    },
    avatar: {
      title: 'Présentateur',
      description: 'Une personne dit votre script à l’écran.',
      run: 'Créer la vidéo',
    },
    voiceover: { title: 'Voix off', description: 'Votre script, lu à voix haute.', run: 'Créer la voix off' },
    music: {
      title: 'Musique',
      description: 'Un morceau dans le style et la durée qu’il vous faut.',
      run: 'Créer le morceau',
    },
  },
  priced: '{{label}} · {{price}}',
  fields: {
    settings: 'Réglages',
    runHint: 'Ouvre l’éditeur et démarre aussitôt',
    dropUnsupported: 'Impossible de déposer cet élément ici. Choisissez plutôt un fichier vidéo ou audio.',
    needsSpeech:
      'Ce fichier ne convient pas. Choisissez un fichier vidéo ou audio qui contient de la parole.',
    chooseClip: 'Choisir un fichier',
    replaceClip: 'En choisir un autre',
    presenter: 'Présentateur',
    voice: 'Voix',
    chooseVoice: 'Choisir une voix',
    script: 'Script',
    voiceoverPlaceholder: 'Écrivez ce que dit la voix…',
  },
  notes: {
    captions: 'Vous pourrez ensuite modifier chaque mot et le style.',
    transcribe: 'Supprimez des mots de la transcription pour couper la vidéo.',
    voiceover: 'La voix off est placée sur sa propre piste.',
  },
  running: {
    blank: 'Préparation du projet…',
    captions: 'Ajout des sous-titres…',
    transcribe: 'Transcription…',
    avatar: 'Création de la vidéo du présentateur…',
    voiceover: 'Création de la voix off…',
    music: 'Création de la musique…',
  },
  done: {
    blank: 'Le projet est prêt.',
    captions: 'Les sous-titres sont en place.',
    transcribe: 'La transcription est prête.',
    avatar: 'La vidéo du présentateur est sur la timeline.',
    voiceover: 'La voix off est sur la timeline.',
    music: 'La musique est sur la timeline.',
  },
  stopped: 'Arrêt avant la fin : {{reason}}',
}

/**
 * Wording for how far the agent may act alone. The mode names Demander, Plan and Auto can fill
 * {{mode}} in label, as in "Mode d’exécution : Auto". Two descriptions exist for auto because full
 * access removes the question before deletion. The setting and the confirmation both warn that
 * undo does not cover direct file changes; keep that warning in any rewording, since users decide
 * on the strength of it.
 */
export const runMode = {
  label: 'Mode d’exécution : {{mode}}',
  heading: 'Mode d’exécution',
  ask: 'Demander',
  askDescription: 'Demande avant chaque modification, importation ou dépense.',
  plan: 'Plan',
  planDescription: 'Affiche le plan et les crédits nécessaires. Démarre une fois le plan approuvé.',
  auto: 'Auto',
  autoDescription:
    'S’exécute de bout en bout. Les modifications restent annulables ; supprimer ou remplacer vos fichiers demande toujours votre accord.',
  autoFullAccessDescription:
    'S’exécute de bout en bout avec l’accès complet : ses propres outils agissent sans demander, suppressions comprises.',
  footer:
    'Les étapes payantes demandent toujours votre accord. L’accès complet se règle dans Réglages › Agents.',
  fullAccess: 'Accès complet',
  fullAccessSettingDescription:
    'En mode Auto, les propres outils de l’agent agissent sans demander, suppressions comprises. Annuler ne couvre pas ce qu’il modifie directement dans les fichiers. Les étapes payantes demandent toujours votre accord.',
  fullAccessConfirmTitle: 'Activer l’accès complet ?',
  fullAccessConfirmDescription:
    'L’agent peut exécuter des commandes, modifier ou supprimer des fichiers et utiliser le réseau ou les services connectés avec votre compte, sans demander. L’annulation de la timeline ne couvre pas ce qu’il modifie directement dans les fichiers. Les étapes payantes demandent toujours votre accord.',
  keepFullAccess: 'Utiliser aussi pour les nouvelles conversations',
  fullAccessConfirm: 'Activer l’accès complet',
  cancel: 'Annuler',
  approveAndBuild: 'Approuver et créer',
}

/**
 * The default export keeps the three names as top-level keys, so runMode is looked up beside
 * composer, not inside it.
 */
export default { composer, quickTools, runMode }
