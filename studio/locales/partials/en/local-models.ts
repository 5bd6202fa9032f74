/**
 * Texts for the AI models that run on the device: downloading, deleting, loading and unloading
 * them. Models are listed by what they do for the user, and their technical names serve only as
 * keys. `{{size}}` must arrive with its unit, so "420 MB" gives "Download 420 MB". The description
 * says that nothing edited leaves the device, which holds only as long as these models run
 * locally.
 */
export default {
  localModels: {
    title: 'Local AI',
    downloadingTitle: 'Downloading AI',
    description: 'These models describe and find your footage on this device. Nothing you edit leaves it.',
    models: {
      lfm: {
        label: 'Video understanding',
        purpose: 'Descriptions of sampled frames',
      },
      clip: {
        label: 'Visual search',
        purpose: 'Find related footage',
      },
      minilm: {
        label: 'Text search',
        purpose: 'Find related descriptions',
      },
    },
    ready: 'Ready',
    checking: 'Checking…',
    download: 'Download {{size}}',
    remove: 'Delete {{size}}',
    stop: 'Stop',
    hide: 'Continue in the background',
    done: 'Done',
    automatic: 'Describe new footage by itself',
    loaded: 'Loaded models',
    unload: 'Unload {{name}}',
    unloadAll: 'Unload all',
    states: {
      loading: 'Loading',
      downloading: 'Downloading',
      preparing: 'Preparing',
      ready: 'Ready',
      running: 'Running',
      error: 'Failed',
    },
  },
}
