/**
 * Labels the French project tabs and the dialog shown on leaving a project. The dialog has
 * separate titles and confirm buttons for leaving a project and for changing sequence, while the
 * saved and stay texts serve both. The assistant part warns that a running request stops.
 */
export default {
  projectTabs: {
    label: 'Projets ouverts',
    home: 'Accueil',
    newProject: 'Nouveau projet',
    rename: 'Renommer le projet',
    closeTab: 'Fermer l’onglet',
    closeOthers: 'Fermer les autres onglets',
    closeRight: 'Fermer les onglets à droite',
    reopen: 'Rouvrir l’onglet fermé',
    openFailed: 'Impossible d’ouvrir ce projet',
    saveFailed: 'Impossible d’enregistrer « {{name}} »',
    leave: {
      title: 'Quitter ce projet maintenant ?',
      sequenceTitle: 'Changer de séquence maintenant ?',
      saved: 'Vos modifications sont enregistrées dans tous les cas.',
      stay: 'Rester ici',
      confirm: 'Quitter quand même',
      sequenceConfirm: 'Changer quand même',
      assistant: {
        title: 'L’assistant travaille encore',
        description: 'Si vous partez, sa demande en cours s’arrête. La conversation est conservée.',
      },
    },
  },
}
