/**
 * French wording for the list of background jobs and their outcomes. The elsewhere text is for a
 * result that belongs to another project. In landsHere, {{label}} names the job whose result is
 * awaited.
 */
export const backgroundTasks = {
  title: 'Tâches en arrière-plan',
  running: 'En cours',
  ready: 'Prêt',
  elsewhere: 'Prêt dans un autre projet',
  failed: 'Échec',
  cancelled: 'Annulé',
  show: 'Afficher',
  retry: 'Réessayer',
  cancel: 'Annuler',
  dismiss: 'Fermer',
  note: 'Les tâches se poursuivent quand vous fermez l’éditeur. Les résultats rejoignent les médias à votre retour.',
  landsHere: '{{label}} : le résultat apparaîtra ici',
  timelineClosed: 'Ouvrez sa timeline pour le placer.',
}

export default { backgroundTasks }
