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
  clipGone: 'The clip was removed or locked while it was tracked.',
  stopFollowing: 'Stop following',
  bakeFollow: 'Turn the follow into keyframes',
  kinds: {
    point: 'Point',
    plane: 'Surface',
    object: 'Object',
    face: 'Face',
    hand: 'Hand',
  },
}

export default { tracking }
