/**
 * Names for undo steps that change a layer's transform. `{{items}}` is put in as a finished
 * phrase, so "2 clips" gives "Move 2 clips" and "Adjust opacity (2 clips)".
 */
export const history = {
  transform: {
    move: 'Move {{items}}',
    resize: 'Resize {{items}}',
    rotate: 'Rotate {{items}}',
    opacity: 'Adjust opacity ({{items}})',
    corner_radius: 'Adjust corner radius ({{items}})',
    transform: 'Transform {{items}}',
  },
}

/**
 * The shader texts add action names to this same `history` key, outside `transform`.
 */
export default { history }
