/**
 * Texts for searching scenes by words, meaning, picture or color. `signals` and `hints` share the
 * same keys: the first is the short tag on a result, the second explains it, so a new signal needs
 * an entry in both. Under `empty`, the prefix and suffix texts are halves of a sentence with
 * something clickable set in between, and a translation may have to split it at another point.
 * `reanalyzing` carries a `<strong>` pair that must stay around the label.
 */
export default {
  sceneBrowser: {
    open: 'Search scenes',
    close: 'Back to assets',
    results: 'Scenes',
    swatch: 'Scenes in this color',
    mode: {
      label: 'Search by',
      keyword: 'Words',
      semantic: 'Meaning',
    },
    signals: {
      keyword: 'Words',
      text: 'Meaning',
      visual: 'Picture',
      palette: 'Color',
      top: 'Best',
    },
    hints: {
      keyword: 'The description has these words',
      text: 'The description means much the same',
      visual: 'The picture looks like it',
      palette: 'The picture has this color',
      top: 'The best match',
    },
    banners: {
      downloadingSemanticModel: 'Downloading the search model…',
      indexingCaptions: 'Indexing captions · {{current}} of {{total}}',
      reanalyzing: 'Analyzing <strong>{{label}}</strong> again…',
    },
    counts: {
      clip_one: '{{count}} clip',
      clip_other: '{{count}} clips',
    },
    scope: {
      scopedTo: 'Searching in {{name}}',
      scopedToAll: 'Searching in all media',
      allMedia: 'All media',
    },
    view: {
      list: 'List',
      grid: 'Grid',
    },
    empty: {
      noMatchesTitle: 'No scene matches',
      noMatchesPrefix: 'Try other words, or search in',
      noCaptionsTitle: 'No scenes to search yet',
      noCaptionsPrefix: 'Choose',
      noCaptionsSuffix: 'on a clip to describe what it shows.',
    },
    analyze: {
      title: 'Describe with AI',
    },
  },
}
