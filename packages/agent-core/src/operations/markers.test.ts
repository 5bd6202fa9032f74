/*
 * Checks the defaults that parsing fills in for markers, and the one place where a length of 0 is
 * refused.
 */
import { expect, it } from 'vitest'
import { markerOperationSchema } from './markers'

// The filled values are spread over the operation, so `zoom: {}` is expected back as a scale of
// 1.15. The last row expects no additions: a patch must not gain defaults.
it.each([
  [
    { type: 'add', frame: 5, zoom: {} },
    { label: '', color: '#3B82F6', zoom: { scale: 1.15 } },
  ],
  [
    { type: 'beats', itemId: 'a' },
    { every: 'bar', color: '#f59e0b' },
  ],
  [{ type: 'update', markerId: 'a', patch: { durationFrames: 0, clipId: null } }, {}],
])('%j gets its defaults', (operation, filled) => {
  expect(markerOperationSchema.parse(operation)).toEqual({ ...operation, ...filled })
})

it('a new range has a length', () => {
  expect(markerOperationSchema.safeParse({ type: 'add', frame: 5, durationFrames: 0 }).success).toBe(false)
})
