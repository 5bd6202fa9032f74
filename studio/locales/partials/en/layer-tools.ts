/**
 * Texts for several tools that work on a layer: undoing hand edits to what the agent made,
 * offering controls of a composition, adding compositions and the equalizer. The keys under
 * `audioEq.types` are the filter type names themselves, such as `high-pass`, so they can be looked
 * up by value and must keep that spelling. The band keys likewise name bands from lowest to
 * highest, with `band1` and `band6` as the outer two.
 */
export const editor = {
  agentSection: {
    title: 'Agent',
    protect: 'Protect from agent',
    changed: 'Changed by hand',
    reset: 'Put {{name}} back as the agent made it',
    resetAll: 'Put everything back as the agent made it',
  },
  canvasPanel: {
    addControl: 'Add a control',
    controlsHint: 'Texts and colors listed here can differ in every clip that plays this composition.',
  },
  addLayer: { Composition: 'Composition', existingComposition: 'Existing composition' },
  audioEq: {
    title: 'Equalizer',
    enabled: 'On',
    curve: 'Frequency response',
    band: 'Band',
    type: 'Filter',
    frequency: 'Frequency',
    slope: 'Slope',
    gain: 'Gain',
    q: 'Q Factor',
    mid: 'Mid gain',
    output: 'Output gain',
    bands: {
      band1: 'Lowest band',
      low: 'Low band',
      lowMid: 'Low mid band',
      highMid: 'High mid band',
      high: 'High band',
      band6: 'Highest band',
    },
    types: {
      'high-pass': 'High-pass',
      'low-pass': 'Low-pass',
      peaking: 'Peak',
      notch: 'Notch',
      'low-shelf': 'Low shelf',
      'high-shelf': 'High shelf',
    },
  },
}

/**
 * Only the four branches above are added to `editor`, which other partials extend too.
 */
export default { editor }
