/**
 * Texts for exporting a video or sound: the settings, the progress lines and the checks made
 * beforehand. A check is found by its id, which gives a title, a detail and, where the user can do
 * something about it, a `fix`; the checks that went well carry no `fix`, so a reader of these must
 * cope with its absence. `detailDefaultCodec` names only the container, for when no codec can be
 * named. The time texts come in `_one` and `_other` pairs in the manner of i18next: a count of 1
 * gives "About 1 minute left", 5 gives "About 5 minutes left". The LUFS figures are plain text, so
 * they must follow the real loudness targets by hand.
 */
export default {
  export: {
    settings: {
      colorSpace: 'Color space',
      colorSpaceHint:
        'Display P3 shows more vivid colors on screens that can. sRGB looks the same everywhere.',
      colorSpaceOption: { srgb: 'sRGB', 'display-p3': 'Display P3' },
      loudness: 'Loudness',
      loudnessHint: 'Brings the whole sound to the level that the place of publication expects.',
      loudnessOption: { off: 'As mixed', social: 'Social media (−14 LUFS)', web: 'Web (−16 LUFS)' },
    },
    progress: {
      estimatingTime: 'Estimating the time left…',
      fewSecondsLeft: 'A few seconds left',
      secondsLeft_one: 'About {{count}} second left',
      secondsLeft_other: 'About {{count}} seconds left',
      minutesLeft_one: 'About {{count}} minute left',
      minutesLeft_other: 'About {{count}} minutes left',
      hoursLeft_one: 'About {{count}} hour left',
      hoursLeft_other: 'About {{count}} hours left',
      preparingVideo: 'Preparing your video',
      preparingAudio: 'Preparing your audio',
      gatheringMedia: 'Gathering the media',
      gettingReady: 'Getting everything ready',
      creatingVideo: 'Creating your video',
      bringingEditTogether: 'Bringing your edit together',
      drawingDetails: 'Drawing every detail',
      keepingCrisp: 'Keeping it crisp',
      mixingAudio: 'Mixing your audio',
      bringingTracksTogether: 'Bringing the tracks together',
      keepingClear: 'Keeping it clear',
      finishingVideo: 'Finishing your video',
      finishingAudio: 'Finishing your audio',
      packingTogether: 'Packing it all together',
      keepingQuality: 'Keeping the quality',
      savingVideo: 'Saving your video',
      savingAudio: 'Saving your audio',
      downloadReady: 'Getting the file ready',
      almostDone: 'Almost done',
    },
    preflight: {
      checks: {
        'audio-codec-supported': {
          title: 'Audio is ready',
          detail: '{{codec}} audio fits into {{container}} and can be written here.',
        },
        'audio-codec-unavailable': {
          title: 'Audio cannot be written',
          detail: 'This browser cannot write {{codec}} audio for {{container}}.',
          fix: 'Choose another audio codec or container.',
        },
        'smart-copy-ready': {
          title: 'Nothing is encoded twice',
          detail: 'The source is copied as it is, without any loss.',
        },
        'audio-export-ready': {
          title: 'Audio export is ready',
          detail: '{{codec}} audio is written to {{container}}.',
          detailDefaultCodec: 'The usual codec of {{container}} is used.',
        },
        'video-codec-fallback': {
          title: 'Another video codec is used',
          detail: 'This browser cannot write the chosen codec, so {{codec}} is written to {{container}}.',
          fix: 'Choose {{codec}} yourself, or lower the resolution.',
        },
        'video-codec-supported': {
          title: 'Video is ready',
          detail: '{{codec}} video fits into {{container}} and can be written here.',
        },
        'worker-animated-image-fallback': {
          title: 'Animated pictures slow this export down',
          detail:
            'The page itself renders this export, as animated pictures cannot be read in the background.',
          fix: 'Keep this tab in front until the export is done.',
        },
        'worker-export-ready': {
          title: 'Exports in the background',
          detail: 'You can keep editing while it runs.',
        },
        'worker-unavailable-fallback': {
          title: 'Exports in this tab',
          detail: 'This browser cannot render in the background.',
          fix: 'Keep this tab in front until the export is done.',
        },
      },
    },
  },
}
