/**
 * Holds the English texts for making presenter videos, applying animation presets and adjusting
 * generated motion. The three ask texts are whole requests to be filled in, one each for a
 * presenter, a picture and an audio file. Where a script is used it comes last after a colon, so
 * text of any length leaves the sentence intact. The animatePresets messages keep the reasons for
 * a refusal apart, such as a clip that is too short or of another kind, because the user's remedy
 * differs. bakeConfirmDescription warns that the generated motion's settings stop applying once
 * keyframes are made.
 */
export const editor = {
  create: {
    working: 'Working…',
    failed: 'That did not work. Try again.',
    askInstead: 'Ask the assistant instead',
    avatar: {
      choose: 'Choose a presenter',
      upload: 'Upload',
      uploadFailed: 'That file could not be used here.',
      script: 'What the presenter says',
      placeholder: 'Write what the presenter says…',
      audioField: 'What it says',
      pickAudio: 'Choose an audio file in Assets',
      noAudio: 'No audio in Assets yet',
      ask: 'Make {{presenter}} present this script with the {{voice}} voice: {{script}}',
      askPicture:
        'Make an avatar video of the picture {{picture}} presenting this script with the {{voice}} voice: {{script}}',
      askAudio: 'Make an avatar video of {{presenter}} speaking the audio file {{audio}}',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Search animations',
    clearSearch: 'Clear search',
    appliedToast: '{{name}} was applied',
    transitionBlocked: 'The clip’s transition leaves no place for this animation.',
    noRoom: 'The clip is too short for this animation.',
    groupStates: 'This group moves by its states. Animate a layer inside it instead.',
    applyFailed: 'The animation could not be applied.',
    saveFailed: 'The animation could not be saved',
    selectClipFirst: 'Select a clip first',
    incompatibleType: 'This animation was made for another kind of clip: {{type}}.',
    incompatibleProperty: 'The clip lacks a property that this animation moves.',
  },
  animateStages: {
    presetParameters: 'Settings',
    presetParametersHint: 'They change the selected animation.',
  },
  motionGenerator: {
    duration: 'Duration',
    intensity: 'Strength',
    bakeConfirmTitle: 'Turn this motion into keyframes?',
    bakeConfirmDescription:
      'You can then edit every key, but the settings of the generated motion no longer apply.',
    bakeConfirmAction: 'Make keyframes',
  },
}

export default { editor }
