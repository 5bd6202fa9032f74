/**
 * Texts of the library panel, where looks, text styles, backgrounds, animations and transitions
 * are searched, saved and applied. `parts` tells the user what a saved preset takes along and what
 * stays behind with the clip. The `directions` keys, such as `from-left`, are option values, so
 * renaming one breaks the lookup of its label. `newText` and `sampleText` are content to be seen
 * as text, not labels of a control.
 */
export default {
  library: {
    search: 'Search the library',
    none: 'Nothing found for “{{query}}”.',
    sampleText: 'Your title',
    newText: 'Your Text Here',
    noCut: 'A transition needs two clips that touch.',
    looks: 'Looks',
    saved: 'Saved',
    save: 'Save',
    rename: 'Rename',
    savedFor: 'Saves',
    design: 'Design',
    textStyles: {
      essential: 'Essential',
      broadcast: 'Broadcast',
      editorial: 'Editorial',
      launch: 'Launch',
      social: 'Social',
    },
    fills: {
      title: 'Backgrounds',
      solid: 'Solid',
      gradient: 'Gradient',
    },
    animated: {
      text: 'Text',
      motion: 'Clips',
    },
    parts: {
      carried: 'Goes into the preset',
      left: 'Stays with the clip',
    },
    direction: 'Direction',
    directions: {
      'from-left': 'From the left',
      'from-right': 'From the right',
      'from-top': 'From the top',
      'from-bottom': 'From the bottom',
    },
    pace: 'Pace',
    linear: 'Even',
  },
}
