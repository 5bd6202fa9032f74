export const preview = {
  zoom: { auto: 'Fit', tooltip: 'Zoom: {{label}}', ariaLabel: 'Zoom of the preview: {{label}}' },
  motionSketch: { start: 'Sketch motion', hint: 'Drag the layer while it plays to record its path.' },
  graphicParts: { typeWords: 'Words' },
  blocked: {
    trackLocked: 'The track of this layer is locked',
    driven: 'An expression or a link moves this layer',
  },
  source: {
    label: 'Source monitor',
    open: 'Open in the source monitor',
    range: 'Marked length',
    insert: 'Insert at the playhead',
    overwrite: 'Overwrite at the playhead',
  },
  sourceEdit: { inserted: 'Insert edit applied', overwritten: 'Overwrite edit applied' },
}

export const player = {
  pause: 'Pause',
  play: 'Play',
  position: 'Position',
  controls: 'Playback',
  duration: 'Duration',
}

export default { preview, player }
