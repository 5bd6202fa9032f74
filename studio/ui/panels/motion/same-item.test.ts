/*
 * Compares a fixture clip with an altered copy of itself, one changed aspect per row.
 */
import { expect, test } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import { sameItemExceptPosition } from './same-item'

/**
 * The first row moves x to 40 and y to 9 and still counts as the same; width 90 does not.
 */
const transform = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }
const clip = makeClip('a', 'V1', 0, 30, { transform })

test.each([
  ['another place', { transform: { ...transform, x: 40, y: 9 } }, true],
  ['another width', { transform: { ...transform, width: 90 } }, false],
  ['another length', { durationInFrames: 20 }, false],
  ['no transform', { transform: undefined }, false],
])('a layer with %s', (_name, fields, isSame) => {
  expect(sameItemExceptPosition(clip, { ...clip, ...fields } as typeof clip)).toBe(isSame)
})
