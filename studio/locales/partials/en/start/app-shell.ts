/**
 * English texts for updating the app, either by reloading the page or by restarting into a
 * downloaded version. readyVersion needs a version to fill in, while ready says the same without
 * one.
 */
export default {
  appShell: {
    newVersionAvailable: 'A new version of Quobrix Studio is available.',
    saveAndReload: 'Save and reload',
    reloadWithoutSaving: 'Reload without saving',
    update: {
      checking: 'Checking for updates…',
      downloading: 'Downloading the update. You can keep working.',
      readyVersion: 'Version {{version}} is downloaded. Restart to install it.',
      ready: 'An update is downloaded. Restart to install it.',
      upToDate: 'Up to date. Checked {{time}}.',
      automatic: 'Updates are checked automatically.',
      off: 'Automatic updates are off.',
      restart: 'Restart to update',
    },
  },
}
