/**
 * Texts that appear on or around the preview picture: zoom, tools that draw on the canvas, handles
 * of paths and windows, the source monitor and the scopes. Many name a handle by its place, as in
 * "Row 2, column 3" for a mesh point or "Position at frame 48" for a motion path. Others say why a
 * gesture does nothing: a locked track, a position driven by an expression, a full Liquify effect.
 * An animated path is a special case, since its points can be moved but their number has to stay
 * the same, and it takes no keyframe while the playhead is outside the clip or in a transition.
 */
export default {
  preview: {
    behind: 'The picture is being loaded',
    zoom: {
      auto: 'Fit',
      tooltip: 'Zoom: {{label}}',
      ariaLabel: 'Zoom of the preview: {{label}}',
    },
    liquify: {
      brush: 'Liquify brush',
      full: 'This effect holds no more strokes. Add another Liquify to paint on.',
    },
    meshWarp: {
      point: 'Row {{row}}, column {{column}}',
    },
    motionSketch: {
      separated: 'X and Y have keyframes of their own. Clear them to record a path.',
      tooShort: 'Nothing was recorded. Keep dragging while the film plays.',
      start: 'Sketch motion',
      hint: 'Drag the layer while it plays to record its path.',
    },
    graphicParts: {
      typeWords: 'Words',
      leave: 'Leave the parts',
    },
    captions: {
      safeTop: 'safe top',
      safeBottom: 'safe bottom',
      applyToProject: 'Apply placement to whole project',
      applyToProjectLabel: 'Apply caption placement to whole project',
    },
    motionPath: {
      key: 'Position at frame {{frame}}',
      tangent: 'Curve at frame {{frame}}',
    },
    path: {
      edit: 'Points of the path',
      draw: 'Draw a shape',
      drawHint: 'Click to set points. Click the first one to close the shape.',
      topology: 'The path is animated, so its points can be moved but not added or removed.',
      frame:
        'The path is animated and takes no keyframe here. Move the playhead into the clip, outside transitions.',
    },
    pointOfInterest: 'Point of interest',
    puppet: {
      addPin: 'Add a pin',
      pin: 'Pin {{number}}',
    },
    effectWindow: {
      center: 'Middle of the window',
      rotation: 'Turn the window',
      east: 'Right edge',
      west: 'Left edge',
      north: 'Top edge',
      south: 'Bottom edge',
    },
    trim: {
      in: 'IN',
      out: 'OUT',
    },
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
    sourceEdit: {
      inserted: 'Insert edit applied',
      overwritten: 'Overwrite edit applied',
    },
    scopes: {
      title: 'Scopes',
      close: 'Close scopes',
    },
  },
}
