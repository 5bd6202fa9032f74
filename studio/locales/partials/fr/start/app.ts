/**
 * Words the French error pages and the notices for saving and copying projects. Load failures
 * combine a general title with a cause text that tells the user what to do next, so a cause has to
 * read well by itself. The errorBoundary titles are graded by how much broke: the whole app, one
 * feature or one component. Texts about a missing project or page also reassure the user that
 * other work is still there, and that part should survive rewording. The copy notices take values:
 * name "Film" and folder "Copies" give "« Film » a été enregistré dans le dossier « Copies »".
 */
export default {
  app: {
    notices: 'Notifications',
    routeError: {
      causeDamaged:
        'Un fichier de ce projet est endommagé et illisible. Remettez-le depuis une sauvegarde ou placez le projet dans la corbeille.',
      title: 'Une erreur s’est produite',
      description: 'Quobrix Studio n’a pas pu terminer le chargement de cette page.',
      projectNotFoundTitle: 'Ce projet est introuvable',
      projectNotFoundDescription:
        'Il a peut-être été déplacé ou supprimé, ou le lien est ancien. Les autres projets de votre espace de travail sont toujours là.',
      pageNotFoundTitle: 'Cette page n’existe pas',
      pageNotFoundDescription:
        'L’adresse est peut-être mal écrite, ou le lien est ancien. Vos projets sont toujours là.',
      backToProjects: 'Retour aux projets',
      supportHint:
        'Si vous avez besoin d’aide, copiez les détails de l’erreur et envoyez-les aux développeurs.',
      copyDetails: 'Copier les détails de l’erreur',
      detailsCopied: 'Les détails de l’erreur ont été copiés',
      copyFailed: 'Impossible de copier les détails de l’erreur',
      causePermission:
        'Quobrix Studio n’a plus l’autorisation d’utiliser le dossier de l’espace de travail. Reconnectez-le ou choisissez un autre dossier.',
      causeMissing:
        'Le dossier de l’espace de travail est introuvable. Il a peut-être été déplacé, renommé ou supprimé.',
      causeUnsupported:
        'Le dossier de l’espace de travail se trouve sur un volume qui ne gère pas tout ce dont Quobrix Studio a besoin, comme souvent les dossiers réseau ou synchronisés dans le cloud. Un dossier sur un disque local règle généralement le problème.',
    },
    errorBoundary: {
      appError: 'Quobrix Studio a rencontré un problème',
      featureError: 'Une erreur s’est produite ici',
      componentError: 'Impossible d’afficher cette partie',
      unexpectedError: 'Une erreur inattendue s’est produite.',
      tryAgain: 'Réessayer',
      reloadPage: 'Recharger la page',
    },
    projectSaveFailed: 'Impossible d’enregistrer le projet',
    storageFull:
      'Il n’y a plus de place. Libérez de l’espace sur le disque ou supprimez des médias dont aucun projet n’a besoin.',
    copyRunning: 'Copie de « {{name}} »…',
    copyDone: '« {{name}} » a été enregistré dans le dossier « {{folder}} »',
    copyFailed: 'Impossible d’enregistrer la copie',
  },
}
