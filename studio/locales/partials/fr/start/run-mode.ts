/**
 * Describes in French how freely the assistant may act: asking each time, approving a plan first,
 * or running through. Auto has two descriptions, because with full access its own tools also
 * delete without asking, whereas otherwise deleting or replacing files still needs consent. The
 * statement that paid steps always ask appears in the footer, the setting and the confirmation, so
 * keep the three in step. The footer also quotes the path Réglages › Agents, which matches the
 * labels in account.ts. Mode "Auto" gives "Mode d’exécution : Auto".
 */
export default {
  runMode: {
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
  },
}
