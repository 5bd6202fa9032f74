/**
 * Texts for media upkeep, such as clearing caches or redrawing thumbnails, and for how it went.
 * `{{action}}` is the name of the task, so one set of results serves them all: "Clear caches:
 * done". In `couldntProcessItems`, `{{detail}}` follows "failed" without a space or a stop and has
 * to bring its own: ": a.mp4" gives "2 items failed: a.mp4", and an empty one leaves the sentence
 * short.
 */
export default {
  settings: {
    maintenance: {
      title: 'Media upkeep',
      clearCaches: 'Clear caches',
      clearProxies: 'Delete proxies',
      regenerateThumbnails: 'Redraw thumbnails',
      success: '{{action}}: done',
      partial: '{{action}}: done in part',
      failure: '{{action}}: failed',
    },
    feedback: {
      filesMissing: 'The files of these media are missing: {{names}}.',
      noMediaNeededUpdating: 'No media needed updating.',
      completedForItems_one: '{{action}}: {{count}} item done.',
      completedForItems_other: '{{action}}: {{count}} items done.',
      couldntProcessItems_one: '{{action}}: {{count}} item failed{{detail}}',
      couldntProcessItems_other: '{{action}}: {{count}} items failed{{detail}}',
      partialOutcome: '{{action}}: {{succeeded}} of {{total}} done. Failed: {{failed}}',
    },
    toasts: {
      itemsUpdated_one: '{{count}} item was updated',
      itemsUpdated_other: '{{count}} items were updated',
      itemsUpdatedFailed_one: '{{count}} item was updated. Failed: {{failed}}',
      itemsUpdatedFailed_other: '{{count}} items were updated. Failed: {{failed}}',
    },
  },
}
