/**
 * English texts for undo and redo steps that involve a second timeline. mainTimeline and
 * anotherTimeline start in lower case so they can fill the timeline slot: "Undo it first in the
 * main timeline." The same sentences stand in shaders-p2.ts.
 */
export default {
  timelineHistory: {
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
  },
}
