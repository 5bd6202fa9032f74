/**
 * Supplies the French text of the account menu and its settings tabs. The autosave interval is a
 * plural pair chosen by count. The singular form leaves the number out, as French does, so 1 reads
 * "Toutes les minutes" while 5 reads "Toutes les 5 minutes".
 */
export default {
  account: {
    label: 'Compte',
    settings: 'Réglages',
    tabs: {
      general: 'Général',
      editing: 'Montage',
      agents: 'Agents',
      privacy: 'Confidentialité',
      account: 'Compte',
      keyboard: 'Clavier',
    },
    autosave: 'Enregistrement automatique',
    autosaveDescription:
      'La fréquence à laquelle un projet ouvert est enregistré pendant que vous travaillez.',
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
  },
}
