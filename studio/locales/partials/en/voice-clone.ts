/**
 * English texts for cloning a voice, from uploading or recording a sample through trimming and
 * consent to the finished clone. modes and samples share the keys upload and record, so one choice
 * can select both texts. The 15-second minimum is written out in the guide and again in trimHint,
 * and the two have to agree. creatingHint quotes the filter label "Cloned voice", so renaming
 * filter means changing it there too. The consent text wraps the terms in a tag pair that a
 * translation has to keep. The gender keys, unlike their neighbors, start with a capital.
 */
export default {
  voiceClone: {
    title: 'Clone a voice',
    guide: {
      duration: {
        label: 'Duration:',
        text: 'Record at least 15 seconds',
      },
      quality: {
        label: 'Quality:',
        text: 'Keep the voice energetic and clear',
      },
      speaker: {
        label: 'Speaker:',
        text: 'Use one speaker and minimize background noise',
      },
    },
    modes: {
      upload: 'Upload',
      record: 'Record',
    },
    pick: 'Upload or drag a voice sample',
    pickTypes: 'Audio/video: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Voice sample',
      record: 'Recorded sample',
    },
    trimHint: 'Trim to a region with at least 15 seconds of clear speech.',
    trimStart: 'Start of the sample',
    trimEnd: 'End of the sample',
    remove: 'Remove the sample',
    play: 'Play audio',
    pause: 'Pause audio',
    scriptTitle: 'Read this aloud for best results:',
    script:
      'I am speaking clearly and at a steady pace so the system can accurately capture my voice. This sample demonstrates how the voice cloning feature works.',
    microphone: 'Microphone',
    start: 'Start recording',
    stop: 'Stop recording',
    startHint: 'click the microphone to start',
    consent:
      'I confirm that I have all necessary rights, licenses, and consents to upload this content, and I agree to the <terms>Quobrix Terms and Conditions</terms>.',
    name: 'Name',
    namePlaceholder: 'e.g. My Voice Clone',
    language: 'Original language',
    gender: 'Gender',
    genders: {
      Male: 'Male',
      Female: 'Female',
    },
    creating: 'Generating voice clone...',
    creatingTime: 'This usually takes about 30 seconds',
    creatingHint: 'Your cloned voice will appear under the Cloned voice filter.',
    filter: 'Cloned voice',
    cancel: 'Cancel',
    continue: 'Continue',
    clone: 'Clone voice',
    errors: {
      unreadable: 'This file could not be read.',
      microphone: 'The microphone could not be opened. Allow it in the browser and try again.',
    },
  },
}
