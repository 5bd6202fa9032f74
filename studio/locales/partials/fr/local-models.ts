/**
 * Holds the French wording for AI models that run on the device: what each is for, download and
 * removal with sizes, loading and unloading, and progress. `models` is keyed by model identifier,
 * and each entry pairs a label with a purpose. `ready` exists twice, at the top level and under
 * `states`, so a wording change has to cover both. The description promises that footage stays on
 * the device.
 */
export default {
  localModels: {
    title: 'IA locale',
    downloadingTitle: 'Téléchargement de l’IA',
    description:
      'Ces modèles décrivent et retrouvent vos rushes sur cet appareil. Rien de ce que vous montez n’en sort.',
    models: {
      lfm: {
        label: 'Compréhension vidéo',
        purpose: 'Descriptions d’images échantillonnées',
      },
      clip: {
        label: 'Recherche visuelle',
        purpose: 'Trouver des plans proches',
      },
      minilm: {
        label: 'Recherche de texte',
        purpose: 'Trouver des descriptions proches',
      },
    },
    ready: 'Prêt',
    checking: 'Vérification…',
    download: 'Télécharger {{size}}',
    remove: 'Supprimer {{size}}',
    stop: 'Arrêter',
    hide: 'Continuer en arrière-plan',
    done: 'Terminé',
    automatic: 'Décrire automatiquement les nouveaux médias',
    loaded: 'Modèles chargés',
    unload: 'Décharger {{name}}',
    unloadAll: 'Tout décharger',
    states: {
      loading: 'Chargement',
      downloading: 'Téléchargement',
      preparing: 'Préparation',
      ready: 'Prêt',
      running: 'En cours',
      error: 'Échec',
    },
  },
}
