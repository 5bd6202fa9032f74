/**
 * Texts for generating pictures, video, sound and voices with AI, from the menu entries on a clip
 * to the button that starts the work. `make` is the button with a price in it, `generate` the one
 * without. The `privacy` text promises when data leaves the device, so it has to change together
 * with that behavior.
 */
export const editor = {
  generate: {
    open: 'Generate with AI',
    modes: { image: 'Image', video: 'Video', audio: 'Audio', voice: 'Voice' },
    generate: 'Generate',
    make: 'Generate · {{price}}',
    retry: 'Try again',
    loadingModels: 'Loading models…',
    switchedOff: 'This model is temporarily unavailable.',
    privacy:
      'Your prompt and attachments leave this device only when you press Generate. The result lands on the timeline at the playhead and in this project’s Assets.',
    ask: 'Generate this with {{model}}: {{prompt}}',
    actions: {
      menu: 'Generate with AI',
      animate: 'Animate into a video',
      edit: 'Edit with a prompt',
      removeBackground: 'Remove background',
      upscale: 'Upscale with AI',
      animateFrame: 'Animate the frame at the playhead',
    },
  },
}

/**
 * The wrapper key makes the paths start with `editor.generate`; other partials fill further
 * branches of `editor`.
 */
export default { editor }
