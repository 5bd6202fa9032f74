/*
 * Checks how a dragged transition is read from the drag data or from the page's own state, and
 * that a project gets the offer to match its first video only once.
 */
import { afterEach, expect, it } from 'vitest'
import { draggedTransitionPayload, setDraggedTransition } from './media-drag'
import { ProjectMediaMatchStore } from './project-media-match'

// The dragged transition outlives a test, and would win over the data in the next one.
afterEach(() => setDraggedTransition(null))

const drag = (data: string) => ({ dataTransfer: { getData: () => data } }) as unknown as DragEvent

// A shaderId that is no text is dropped and the rest kept, but without a usable presentation the
// whole payload is undefined. Broken JSON must not throw.
it.each([
  [
    '{"presentation":"wipe","direction":"left","shaderId":5,"presetId":"p"}',
    { presentation: 'wipe', direction: 'left', presetId: 'p' },
  ],
  ['{"presentation":5}', undefined],
  ['null', undefined],
  ['{broken', undefined],
  ['', undefined],
])('reads a dragged transition from %s', (data, payload) => {
  expect(draggedTransitionPayload(drag(data))).toEqual(payload)
})

it('prefers the transition whose drag began in the page', () => {
  setDraggedTransition({ presentation: 'fade' })
  expect(draggedTransitionPayload(drag('{"presentation":"wipe"}'))).toEqual({ presentation: 'fade' })
})

it('offers a project only once to follow its first video', () => {
  const { requestProjectMediaMatch, close } = ProjectMediaMatchStore.getState()
  const video = { fileName: 'a.mp4', width: 1080, height: 1920, fps: 25 }
  requestProjectMediaMatch('p', video)
  expect(ProjectMediaMatchStore.getState()).toMatchObject({ isOpen: true, offer: { projectId: 'p', video } })
  // Closing does not make the project new again: the second request leaves the store closed.
  close()
  requestProjectMediaMatch('p', video)
  expect(ProjectMediaMatchStore.getState().isOpen).toBe(false)
})
