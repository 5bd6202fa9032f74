/**
 * Holds German texts for media maintenance and its results. In couldntProcessItems the detail
 * follows the last word without space or full stop, so the value has to bring its own separator,
 * or be empty when there is nothing to add. itemsUpdatedFailed chooses its form by the updated
 * items alone: count 1 and failed 3 give "1 Element wurde aktualisiert. Fehlgeschlagen: 3".
 */
export default {
  settings: {
    maintenance: {
      title: 'Medienpflege',
      clearCaches: 'Caches leeren',
      clearProxies: 'Proxys löschen',
      regenerateThumbnails: 'Vorschaubilder neu erstellen',
      success: '{{action}}: erledigt',
      partial: '{{action}}: teilweise erledigt',
      failure: '{{action}}: fehlgeschlagen',
    },
    feedback: {
      filesMissing: 'Die Dateien dieser Medien fehlen: {{names}}.',
      noMediaNeededUpdating: 'Kein Medium musste aktualisiert werden.',
      completedForItems_one: '{{action}}: {{count}} Element fertig.',
      completedForItems_other: '{{action}}: {{count}} Elemente fertig.',
      couldntProcessItems_one: '{{action}}: {{count}} Element fehlgeschlagen{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}} Elemente fehlgeschlagen{{detail}}',
      partialOutcome: '{{action}}: {{succeeded}} von {{total}} fertig. Fehlgeschlagen: {{failed}}',
    },
    toasts: {
      itemsUpdated_one: '{{count}} Element wurde aktualisiert',
      itemsUpdated_other: '{{count}} Elemente wurden aktualisiert',
      itemsUpdatedFailed_one: '{{count}} Element wurde aktualisiert. Fehlgeschlagen: {{failed}}',
      itemsUpdatedFailed_other: '{{count}} Elemente wurden aktualisiert. Fehlgeschlagen: {{failed}}',
    },
  },
}
