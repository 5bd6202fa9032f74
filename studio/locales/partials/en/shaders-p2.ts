/**
 * English texts for a shader editor and for undo and redo across timelines, exported by name and
 * again as one default object. The two errors entries are plural forms chosen by count: 1 gives "1
 * error", 3 gives "3 errors".
 */
export const shaderEditor = {
  newShader: 'New shader',
  editShader: 'Edit shader',
  library: { duplicate: 'Copy into this project' },
  field: {
    name: 'Name in the code',
    label: 'Label',
    labelPlaceholder: 'As in the code',
    description: 'Description',
    options: 'Options',
  },
  issues: 'Issues',
  status: {
    compiling: 'Compiling…',
    errors_one: '{{count}} error',
    errors_other: '{{count}} errors',
    quarantined: 'Stopped: it held up the graphics card',
    off: 'Turned off',
    tooSlow: 'Too slow: about {{ms}} ms a frame',
    heavy: 'Heavy: about {{ms}} ms a frame',
    ready: 'Ready',
  },
  uses: { inComposition: 'In another timeline' },
}

/**
 * The Refused texts say that the step did not happen, the Over texts that it did and what became
 * of the other timeline's change. timeline-history.ts holds the same sentences, so a change of
 * wording belongs in both.
 */
export const timelineHistory = {
  undoRefused:
    'Undo stops here. After this step, a change made in {{timeline}} reached this timeline. Undo it first in {{timeline}}.',
  redoRefused:
    'Redo stops here. After this step was undone, a change made in {{timeline}} reached this timeline. Undo it first in {{timeline}}.',
  undoOver:
    'Undone. A later change made in {{timeline}} can no longer be undone there, so it is undone here too.',
  redoOver:
    'Redone. A change made in {{timeline}} after this step was undone can no longer be undone there; this step replaces it.',
  mainTimeline: 'the main timeline',
  anotherTimeline: 'a deleted timeline',
}

export default { shaderEditor, timelineHistory }
