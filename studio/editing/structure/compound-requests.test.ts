/*
 * Checks compound clips from both sides: what is left on the timeline once one is dissolved, and
 * when a person is asked before one is made or dissolved. The dissolving tests note what was
 * shown, wrap the layers, trim the wrapper by patching it directly, dissolve it, and compare the
 * same moments again. The others build layers whose tracks, bonds or blending would be disturbed,
 * and read the reported changes or the pending request.
 */
import { beforeEach, expect, it } from 'vitest'
import { worldTransformOf } from '@/animation/values/parents'
import { sourceSecondsAt } from '@/animation/values/source-time'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import { changesInCompoundClip, layersBoundTo, lostWithCompoundClip } from './compound-changes'
import { CompoundRequestStore, dissolveClip, requestCompoundClip, requestDissolve } from './compound-requests'
import { openTransformResolver, setTransformParentForItems } from './parents'

/**
 * Holds as long as one compound clip is on the timeline; with none, the tests would fail on
 * reading its fields.
 */
const wrapperOf = () => ItemsStore.getState().items.find((item) => item.type === 'composition')!

// Both stores outlive a single test, so compositions and a request still open would leak into the
// next one.
beforeEach(() => {
  CompositionsStore.getState().setCompositions([])
  CompoundRequestStore.getState().close()
})

it.each([
  ['forwards', {}, 1],
  ['backwards', { isReversed: true, sourceStart: 300, sourceEnd: 600 }, 1],
  ['in a faster compound clip', {}, 2],
] as const)(
  'a clip with speed keys shows the same %s once its trimmed compound clip is gone',
  (_name, fields, speed) => {
    const speedKeys: ItemKeyframes = {
      itemId: 'v',
      properties: [
        {
          property: 'speedRamp',
          keyframes: [
            { id: 'slow', frame: 0, value: 1, easing: 'linear' },
            { id: 'fast', frame: 60, value: 4, easing: 'linear' },
          ],
        },
      ],
    }
    const clip = makeClip('v', 'V1', 0, 100, { sourceDuration: 900, ...fields })
    fillTimeline({ items: [clip], keyframes: [speedKeys] })
    // Source times at three old frames: before the second speed key, on it at 60, and after it.
    const before = [50, 60, 88].map((frame) => sourceSecondsAt(clip, frame, 30, speedKeys)!)
    createCompoundClip('Scene', ['v'])
    // The wrapper shows frames 50 to 100 of its contents. At speed 2 that takes 25 frames instead
    // of 50.
    const trimmed: ItemPatch = {
      speed,
      from: 0,
      durationInFrames: 50 / speed,
      sourceStart: 50,
      sourceEnd: 100,
    }
    ItemsStore.getState()._updateItem(wrapperOf().id, trimmed)
    dissolveClip(wrapperOf().id)
    const [placed] = ItemsStore.getState().items
    const keyframes = KeyframesStore.getState().getKeyframesForItem('v')
    // Since the wrapper begins at 50, the new frames 0, 10 and 38 stand for the old 50, 60 and 88.
    // At speed 2 they are 0, 5 and 19. One digit of precision allows 0.05 seconds, which is a
    // frame and a half at 30 fps.
    const after = [0, 10, 38].map((frame) => sourceSecondsAt(placed!, frame / speed, 30, keyframes)!)
    for (const [at, seconds] of after.entries()) expect(seconds).toBeCloseTo(before[at]!, 1)
  },
)

it('what shown layers hang on comes back hidden from a trimmed compound clip', () => {
  const value = (frame: number, x: number) => ({ id: `${frame}`, frame, value: x, easing: 'linear' as const })
  // The parent's clip ends at 20 though its keys run to 100, and the matte begins at 80. Neither
  // lies in the part that the trimmed wrapper shows, yet the child needs both.
  fillTimeline({
    items: [
      makeClip('parent', 'V1', 0, 20, {
        transform: { x: 0, y: 0, width: 10, height: 10, rotation: 0 },
      } as ItemPatch),
      makeClip('child', 'V2', 0, 100, {
        transform: { x: 0, y: 0, width: 10, height: 10, rotation: 0, opacity: 1 },
        trackMatte: { itemId: 'matte', mode: 'alpha' },
      } as ItemPatch),
      makeClip('matte', 'V3', 80, 100),
      makeClip('unused', 'V4', 0, 20),
    ],
    keyframes: [
      { itemId: 'parent', properties: [{ property: 'x', keyframes: [value(0, 0), value(100, 500)] }] },
    ],
  })
  const canvas = { width: 1920, height: 1080, fps: 30 }
  setTransformParentForItems({ childItemIds: ['child'], parentItemId: 'parent', frame: 0, canvas })
  const childAt = (frame: number) =>
    worldTransformOf(ItemsStore.getState().itemById.get('child')!, openTransformResolver(frame, canvas)).x
  const before = childAt(60)
  createCompoundClip('Scene', ['parent', 'child', 'matte', 'unused'])
  ItemsStore.getState()._updateItem(wrapperOf().id, {
    from: 0,
    durationInFrames: 30,
    sourceStart: 40,
    sourceEnd: 70,
  })
  dissolveClip(wrapperOf().id)
  // Old frame 60 is frame 20 now, because the wrapper shows its contents from 40 on. The child can
  // match only if the parent's motion survives.
  expect(childAt(20)).toBeCloseTo(before)
  const spans = ItemsStore.getState().items.map((item) => [item.id, item.from, item.hidden === true])
  // The matte moves from 80 to 40, past the wrapper's end at 30. The parent would end before frame
  // 0, so it is put at 30. Both are hidden, and the layer called unused is gone, as nothing shown
  // needs it.
  expect(spans.sort()).toEqual([
    ['child', 0, false],
    ['matte', 40, true],
    ['parent', 30, true],
  ])
})

it('says that a layer no longer blends with what lies below, but not where it still does', () => {
  fillTimeline({
    items: [
      makeClip('title', 'V1', 0, 50, { threeD: true } as ItemPatch),
      makeClip('glow', 'V2', 0, 50, { blendMode: 'screen' } as ItemPatch),
      makeClip('film', 'V3', 0, 50),
    ],
  })
  // Alone, the glow still blends with the film through the compound clip. The 3D title beside it
  // keeps the clip from being collapsed, so the glow is cut off from the film below.
  expect([changesInCompoundClip(['glow']), changesInCompoundClip(['glow', 'title'])]).toEqual([[], ['below']])
})

it('asks before layers come apart or look different, and only then', () => {
  fillTimeline({
    items: [
      makeClip('grade', 'V1', 0, 50, { type: 'adjustment' } as ItemPatch),
      makeClip('child', 'V2', 0, 50, { transformParent: { parentItemId: 'parent' } } as ItemPatch),
      makeClip('between', 'V3', 0, 50),
      makeClip('parent', 'V4', 0, 50),
      makeClip('alone', 'V4', 50, 90),
    ],
  })
  // The bond is found from either end, whether the parent or the child was chosen.
  expect([layersBoundTo(['parent']), layersBoundTo(['child'])]).toEqual([['child'], ['parent']])
  expect([changesInCompoundClip(['child', 'parent']), changesInCompoundClip(['grade'])]).toEqual([
    ['order'],
    ['below'],
  ])
  // The choice of the parent alone already reports 'order', because the child bound to it is
  // counted in, and the layer called between lies between the two.
  requestCompoundClip(['parent'])
  expect(CompoundRequestStore.getState().request).toMatchObject({ boundIds: ['child'], changes: ['order'] })
  CompoundRequestStore.getState().close()
  requestCompoundClip(['alone'])
  // The lone layer has no bonds and meets no other in time, so its compound clip is made at once,
  // with no request.
  expect([CompoundRequestStore.getState().request, wrapperOf().from]).toEqual([null, 50])

  const { id } = wrapperOf()
  expect(lostWithCompoundClip(id)).toEqual([])
  // The fade counts as look and the reversal as timing.
  ItemsStore.getState()._updateItem(id, { fadeIn: 1, isReversed: true })
  requestDissolve(id)
  expect(CompoundRequestStore.getState().request).toMatchObject({ losses: ['look', 'timing'] })
  // The clip is still there: while the request is open, nothing has been dissolved.
  expect(wrapperOf().id).toBe(id)
})
