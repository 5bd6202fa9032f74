/**
 * English texts for three jobs that follow movement in a clip: tracking a target, steadying the
 * camera and reframing for the canvas. Each has a task text that takes a name, so "Ball" gives
 * "Tracking Ball", "Stabilizing Ball" or "Reframing Ball". clipChanged covers a clip that was
 * edited, removed or locked while the job ran.
 */
const tracking = {
  title: 'Track motion',
  point: 'A point…',
  object: 'An object…',
  cutOut: 'What is cut out',
  remove: 'Remove {{name}}',
  drawBox: 'Drag a box around what to track',
  task: 'Tracking {{name}}',
  done: '{{name}} is tracked',
  doneHint: 'Open the menu of a title or another layer to let it follow.',
  clipChanged: 'The clip was changed, removed or locked meanwhile. Try again.',
  stopFollowing: 'Stop following',
  bakeFollow: 'Turn the follow into keyframes',
  noScenes: 'No scene changes were found',
  steady: {
    title: 'Stabilization',
    start: 'Stabilize',
    measuring: 'Measuring the camera…',
    task: 'Stabilizing {{name}}',
    strength: 'Strength',
    mode: { title: 'Camera', smooth: 'Smooth motion', locked: 'No motion' },
    crop: { title: 'Edges', auto: 'Hidden', none: 'Visible' },
    remove: 'Remove stabilization',
    solved: 'Layers are placed by the camera of this clip and fit its unsteady picture.',
  },
  reframe: {
    title: 'Reframe for the canvas',
    center: 'Keep the middle',
    faces: 'Keep faces in view',
    track: 'Keep {{name}} in view',
    clicks: 'Zoom on clicks',
    task: 'Reframing {{name}}',
  },
  kinds: {
    point: 'Point',
    plane: 'Surface',
    object: 'Object',
    face: 'Face',
    hand: 'Hand',
  },
}

/**
 * Names for three clip edits. The upper-case keys are part of the lookup path, as in
 * history.STABILIZE_CLIP, so changing their case would break a lookup that uses them.
 */
const history = {
  STABILIZE_CLIP: 'Stabilize clip',
  REFRAME_CLIP: 'Reframe clip',
  ZOOM_ON_CURSOR: 'Zoom on cursor',
}

export default { tracking, history }
