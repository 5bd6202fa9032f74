/**
 * French wording for account settings, signing in to the desktop app and reporting a problem.
 * Saving frequency uses plural forms: a count of 1 gives "Toutes les minutes" with no number, 5
 * gives "Toutes les 5 minutes", and the disabled state has its own text, autosaveOff. The tab name
 * Agents and the title Réglages are quoted as a path in the run mode texts of composer.ts, so
 * renaming either means editing those too.
 */
const account = {
  label: 'Compte',
  settings: 'Réglages',
  tabs: {
    general: 'Général',
    editing: 'Montage',
    agents: 'Agents',
    privacy: 'Confidentialité',
    account: 'Compte',
  },
  autosave: 'Enregistrement automatique',
  autosaveDescription: 'La fréquence à laquelle un projet ouvert est enregistré pendant que vous travaillez.',
  autosaveOff: 'Désactivé',
  autosaveEvery_one: 'Toutes les minutes',
  autosaveEvery_other: 'Toutes les {{count}} minutes',
  showFilmstrips: 'Vignettes',
  showFilmstripsDescription: 'Les clips vidéo affichent leurs images sur la timeline.',
  updates: 'Mises à jour',
  update: {
    check: 'Rechercher des mises à jour',
    checking: 'Recherche',
    downloading: 'Téléchargement',
    installing: 'Enregistrement et redémarrage',
    move: 'Déplacer vers Applications',
  },
  signOut: 'Se déconnecter',
}

/**
 * Follows the browser handing a sign-in over to the desktop app: title, opening, then doneTitle,
 * or failed and invalid. The <b> tags in openTip mark bold words and must stay paired.
 */
const auth = {
  desktop: {
    title: 'Se connecter à l’application de bureau',
    description: 'Votre navigateur transmet la connexion à Quobrix Studio sur cet ordinateur.',
    continueAs: 'Continuer en tant que {{name}}',
    otherAccount: 'Utiliser un autre compte',
    opening: 'Connexion à l’application…',
    doneTitle: 'Vous êtes connecté',
    doneDescription: 'Continuez dans l’application de bureau. Vous pouvez fermer cet onglet.',
    openTip: 'Rien ne s’est ouvert ? Autorisez votre navigateur à ouvrir <b>Quobrix Studio</b>.',
    openAgain: 'Ouvrir l’application',
    failed: 'La connexion a échoué. Réessayez ou recommencez depuis l’application.',
    invalid: 'Ce lien de connexion n’est pas valide. Recommencez depuis l’application.',
  },
}

/**
 * The description promises that names of files and people are left out, while withMessages lets
 * the user add the conversation text.
 */
const privacy = {
  report: {
    title: 'Signaler un problème',
    description:
      'Le rapport contient les étapes de la demande qui a échoué, sans noms de fichiers ni de personnes.',
    note: 'Que s’est-il passé ?',
    withMessages: 'Inclure le texte de la conversation',
    sent: 'Merci. Le rapport est envoyé.',
    failed: 'Le rapport n’a pas pu être envoyé',
  },
}

/**
 * Exports the three groups under their own top-level keys.
 */
export default { account, auth, privacy }
