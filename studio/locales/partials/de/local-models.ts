/**
 * Holds the German texts for AI models that run on the device: their purpose, download, progress
 * and unloading. The description promises that nothing leaves the device, so it stays true only
 * while these models work locally. download and remove take a ready-made size with its unit: 1,2
 * GB gives "1,2 GB herunterladen".
 */
export default {
  localModels: {
    title: 'Lokale KI',
    downloadingTitle: 'KI wird geladen',
    description:
      'Diese Modelle beschreiben und finden dein Material auf diesem Gerät. Nichts davon verlässt es.',
    models: {
      lfm: {
        label: 'Videoverständnis',
        purpose: 'Beschreibungen einzelner Bilder',
      },
      clip: {
        label: 'Bildsuche',
        purpose: 'Ähnliches Material finden',
      },
      minilm: {
        label: 'Textsuche',
        purpose: 'Ähnliche Beschreibungen finden',
      },
    },
    ready: 'Bereit',
    checking: 'Wird geprüft …',
    download: '{{size}} herunterladen',
    remove: '{{size}} löschen',
    stop: 'Stoppen',
    hide: 'Im Hintergrund fortsetzen',
    done: 'Fertig',
    automatic: 'Neues Material von selbst beschreiben',
    loaded: 'Geladene Modelle',
    unload: '{{name}} entladen',
    unloadAll: 'Alle entladen',
    states: {
      loading: 'Lädt',
      downloading: 'Wird heruntergeladen',
      preparing: 'Wird vorbereitet',
      ready: 'Bereit',
      running: 'Arbeitet',
      error: 'Fehlgeschlagen',
    },
  },
}
