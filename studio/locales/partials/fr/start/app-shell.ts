/**
 * Words the French messages for app updates, from checking to restarting. The downloaded message
 * comes in two forms, because the version may not be known: readyVersion needs a version value,
 * while ready stands without one.
 */
export default {
  appShell: {
    newVersionAvailable: 'Une nouvelle version de Quobrix Studio est disponible.',
    saveAndReload: 'Enregistrer et recharger',
    reloadWithoutSaving: 'Recharger sans enregistrer',
    update: {
      checking: 'Recherche de mises à jour…',
      downloading: 'Téléchargement de la mise à jour. Vous pouvez continuer à travailler.',
      readyVersion: 'La version {{version}} est téléchargée. Redémarrez pour l’installer.',
      ready: 'Une mise à jour est téléchargée. Redémarrez pour l’installer.',
      upToDate: 'À jour. Vérifié le {{time}}.',
      automatic: 'Les mises à jour sont recherchées automatiquement.',
      off: 'Les mises à jour automatiques sont désactivées.',
      restart: 'Redémarrer pour mettre à jour',
    },
  },
}
