export const preview = {
  zoom: { auto: 'Fit', tooltip: 'Zoom: {{label}}', ariaLabel: 'Zoom of the preview: {{label}}' },
  motionSketch: {
    start: 'Sketch motion',
    hint: 'Drag the layer while it plays to record its path.',
  },
  graphicParts: { typeWords: 'Words' },
}

export default { preview }
