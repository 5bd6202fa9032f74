/*
 * Checks the sampling of a path against a small project, and the tangent rules on bare keys. Paths
 * go through the flat space, so expected places are canvas px from the top left corner.
 */
import { expect, it } from 'vitest'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, VectorKeyframe } from '@/document/records'
import { makeSolid } from '@/render/frame/frame-fixture'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { autoSmoothTangents, flatPathSpace, sampleMotionPath, withTangent } from './motion-path'

const CANVAS = { width: 640, height: 360 }

const key = (frame: number, x: number, y: number, fields: Partial<VectorKeyframe> = {}): VectorKeyframe => ({
  id: `at${frame}`,
  frame,
  value: { x, y },
  easing: 'linear',
  ...fields,
})

/**
 * Opens a clip from frame 10 with 101 frames and samples its path at five spread frames, plus the
 * keys.
 */
function openPath(keys: VectorKeyframe[], fields = {}) {
  const keyframes = {
    itemId: 'layer',
    properties: [],
    vectorProperties: [{ property: 'position', keyframes: keys }],
  } as ItemKeyframes
  // Matters only to a case that names this item as the layer's parent.
  const turned = { x: 0, y: 0, width: 40, height: 40, rotation: 90 }
  const items = [
    makeSolid('layer', '#fff', {
      from: 10,
      durationInFrames: 101,
      transform: { width: 20, height: 20 },
      ...fields,
    }),
    makeSolid('parent', '#fff', { transform: turned, trackId: 'V2' }),
  ]
  openTestProject(CANVAS, { items, keyframes: [keyframes] })
  const itemKeyframes = KeyframesStore.getState().getKeyframesForItem('layer')
  return sampleMotionPath({ item: itemOf('layer'), itemKeyframes }, flatPathSpace, 5)
}

it('samples the whole clip and never steps over a key', () => {
  const path = openPath([key(0, 0, 0), key(33, 33, 0), key(100, 100, 0)])
  // Spread over the clip: 0, 25, 50, 75, 100. The key at 33 joins them, and the clip's start adds
  // 10 to each.
  expect(path.map(({ frame }) => frame)).toEqual([10, 35, 43, 60, 85, 110])
  // The layer's values count from the middle of the canvas: 320 + 33 and 180 + 0.
  expect(path.find(({ frame }) => frame === 43)).toMatchObject({ x: 353, y: 180, keyframeId: 'at33' })
  expect(path.filter(({ isKeyframe }) => isKeyframe)).toHaveLength(3)
})

it.each([
  ['one key', [key(0, 50, 0)], {}],
  ['keys in one place', [key(0, 50, 0), key(50, 50, 0)], {}],
  ['a clip of one frame', [key(0, 0, 0), key(50, 50, 0)], { durationInFrames: 1 }],
])('has no path for %s', (_, keys, fields) => {
  // The first has too few keys to move, the second stays within half a px, the third has no second
  // frame.
  expect(openPath(keys, fields)).toEqual([])
})

it('turns tangents with the parent', () => {
  const box = { x: 0, y: 0, width: 20, height: 20, rotation: 0, opacity: 1 }
  const transformParent = {
    parentItemId: 'parent',
    childLocalReference: box,
    childWorldReference: box,
    parentReference: { ...box, width: 40, height: 40 },
  }
  const spatial = { outTangent: { x: 10, y: 0 } }
  const [first] = openPath([key(0, 0, 0, { spatial }), key(50, 50, 0)], { transformParent })
  expect(first!.spatial!.outTangent!.x).toBeCloseTo(0)
  // A quarter turn leads a tangent from right to down; the sine and cosine leave tiny remainders,
  // hence the closeness.
  expect(first!.spatial!.outTangent!.y).toBeCloseTo(10)
})

it('smooths a key by its neighbours', () => {
  const keys = [key(0, 0, 0), key(1, 60, 0), key(2, 120, 60)]
  const outOf = (id: string) => autoSmoothTangents(keys, id)?.outTangent
  // A sixth of the way between the neighbours: (120, 60) gives (20, 10).
  expect(autoSmoothTangents(keys, 'at1')).toEqual({
    inTangent: { x: -20, y: -10 },
    outTangent: { x: 20, y: 10 },
    continuous: true,
    tangentMode: 'smooth',
  })
  // At either end a third of the way to the one neighbour: 60 / 3 = 20. An unknown id gives no
  // tangents.
  expect([outOf('at0'), outOf('at2'), outOf('gone')]).toEqual([{ x: 20, y: 0 }, { x: 20, y: 20 }, undefined])
  expect(autoSmoothTangents([key(0, 5, 5)], 'at0')!.outTangent).toEqual({ x: 0, y: 0 })
})

it.each([
  ['smooth', { x: -30, y: 0 }],
  ['continuous', { x: -5, y: 0 }],
  ['broken', { x: 0, y: 5 }],
] as const)('leads the other tangent of a %s key', (tangentMode, inTangent) => {
  const spatial = { tangentMode, inTangent: { x: 0, y: 5 }, outTangent: { x: 10, y: 0 } }
  // Smooth mirrors the whole tangent, continuous turns the other but keeps its length of 5, and
  // broken leaves it alone.
  expect(withTangent(spatial, 'out', { x: 30, y: 0 }).inTangent).toEqual(inTangent)
})
