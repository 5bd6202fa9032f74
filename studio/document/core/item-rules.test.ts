/*
 * Checks the item rules on small made-up items, without filling any store. Where a rule promises
 * to leave an item alone, the test asks for the same object with `toBe`, because other rules find
 * changes by identity. The remaining tests work through rounding, touching clips, shortened
 * captions, followed references, loops of parents and fitted sizes with numbers small enough to
 * check by hand.
 */
import { describe, expect, it } from 'vitest'
import type { TimelineItem } from '../records'
import { registerGpuEffects } from './effect-registry'
import {
  buildNeighbourIndex,
  changedItemIds,
  defaultFitTransform,
  fitOwnedTextToClips,
  getItemIntrinsicSize,
  groupMembership,
  itemTimingPatch,
  normalizeTimelineItem,
  remapItemReferences,
} from './item-rules'
import { makeClip } from './timeline-fixture'

/**
 * The fields are laid over a video clip of 100 frames, and a field given as undefined also
 * replaces what the clip had.
 */
const item = (id: string, fields: object) => ({ ...makeClip(id, 'V1', 0, 100), ...fields }) as TimelineItem

describe('normalizeTimelineItem', () => {
  // 3.6 becomes 4, while 0.2 becomes 0 and is raised to the least length of 1. A missing
  // `sourceStart` is taken from `trimStart` or set to 0, but a graphic keeps its source fields,
  // fraction included. A stroke width of 0 is raised only while the stroke is on.
  it.each([
    [
      { from: 3.6, durationInFrames: 0.2 },
      { from: 4, durationInFrames: 1 },
    ],
    [{ from: -5 }, { from: 0 }],
    [
      { sourceStart: undefined, sourceEnd: 9.7 },
      { sourceStart: 0, sourceEnd: 10 },
    ],
    [{ sourceStart: undefined, sourceEnd: undefined, trimStart: 20 }, { sourceStart: 20 }],
    [{ strokeEnabled: true, strokeWidth: 0 }, { strokeWidth: 1 }],
    [{ strokeWidth: 0 }, { strokeWidth: 0 }],
    [
      { type: 'graphic', sourceStart: undefined, sourceEnd: 9.7 },
      { sourceStart: undefined, sourceEnd: 9.7 },
    ],
  ])('tidies %j', (fields, expected) => {
    expect(normalizeTimelineItem(item('clip', fields))).toMatchObject(expected)
  })

  it('leaves a sound item as it is', () => {
    const clip = makeClip('clip', 'V1', 0, 100)
    expect(normalizeTimelineItem(clip)).toBe(clip)
  })
})

it('gives a source end only to clips that lack one', () => {
  const clip = item('clip', { sourceStart: 10, sourceEnd: undefined })
  // 40 frames at speed 2 use up 80 source frames, which end at 90 when they begin at 10.
  expect(itemTimingPatch(clip, 5, 40, 2, 30)).toEqual({
    id: 'clip',
    from: 5,
    durationInFrames: 40,
    speed: 2,
    sourceEnd: 90,
  })
  expect(itemTimingPatch(item('clip', {}), 5, 40, 2, 30)).not.toHaveProperty('sourceEnd')
})

it('lists what differs by identity', () => {
  const [kept, changed, removed] = ['kept', 'changed', 'removed'].map((id) => makeClip(id, 'V1', 0, 1))
  // The spread makes an equal item that is another object, and this alone counts as a change.
  const after = [kept!, { ...changed! }, makeClip('added', 'V1', 0, 1)]
  // The order is by kind of change, not by place in either list.
  expect(changedItemIds([kept!, changed!, removed!], after)).toEqual(['changed', 'added', 'removed'])
})

it('knows who touches whom on a track', () => {
  // Out of time order on purpose, since the index has to sort them itself.
  const clips = [makeClip('c', 'V1', 30, 40), makeClip('a', 'V1', 5, 10), makeClip('b', 'V1', 10, 20)]
  const index = buildNeighbourIndex(clips)
  const summary = ['a', 'b', 'c'].map((id) => [index.get(id)?.neighborKey, index.get(id)?.gapBeforeFrames])
  // `a` ends at 10, where `b` begins, so they touch. `b` ends at 20, 10 frames before `c`, and the
  // 5 before `a` count from frame 0.
  expect(summary).toEqual([
    ['|b', 5],
    ['a|', 0],
    ['|', 10],
  ])
  expect(index.get('b')?.leftNeighbor).toBe(clips[1])
})

describe('texts that belong to clips', () => {
  const caption = item('caption', {
    type: 'subtitle',
    source: { type: 'transcript', clipId: 'clip' },
    mediaId: 'media',
  })
  // This text belongs to `other`, which is never dragged, so it appears in no answer.
  const text = item('text', {
    type: 'text',
    captionSource: { type: 'transcript', clipId: 'other' },
    mediaId: undefined,
  })

  it('shortens or hides them while their clip is dragged', () => {
    const drag = (from: number, durationInFrames: number) =>
      fitOwnedTextToClips([caption, text], [{ id: 'clip', from, durationInFrames }])
    // The caption covers 0 to 100. A clip over the same span changes nothing, one from 20 to 70
    // cuts it to that, and one that begins at 100 shares no frame with it, so it is hidden.
    expect(drag(0, 100)).toEqual([])
    expect(drag(20, 50)).toEqual([{ id: 'caption', from: 20, durationInFrames: 50 }])
    expect(drag(100, 50)).toEqual([{ id: 'caption', hidden: true }])
  })
})

it('leads the references of a copy to the copies and leaves those to other items', () => {
  // Both params later hold the value `a`; only the one declared as a layer may be followed.
  registerGpuEffects([
    { id: 'test-map', params: { map: { type: 'layer' }, name: { type: 'text' } } } as never,
  ])
  const effects = [
    { id: 'e', effect: { type: 'gpu-effect', gpuEffectType: 'test-map', params: { map: 'a', name: 'a' } } },
  ]
  const copy = remapItemReferences(
    item('copy', {
      trackMatte: { itemId: 'a', mode: 'alpha' },
      occlusion: { mode: 'behind', sourceId: 'outside' },
      trackFollow: { clipId: 'a', trackId: 't' },
      sceneInputs: { matte: { itemId: 'a' }, words: { itemId: 'outside' } },
      effects,
    }),
    new Map([['a', 'copyOfA']]),
  )
  expect(copy).toMatchObject({
    trackMatte: { itemId: 'copyOfA', mode: 'alpha' },
    occlusion: { sourceId: 'outside' },
    trackFollow: { clipId: 'copyOfA', trackId: 't' },
    sceneInputs: { matte: { itemId: 'copyOfA' }, words: { itemId: 'outside' } },
    effects: [{ effect: { params: { map: 'copyOfA', name: 'a' } } }],
  })
  const plain = makeClip('clip', 'V1', 0, 1)
  // Without references the same item comes back.
  expect(remapItemReferences(plain, new Map([['a', 'b']]))).toBe(plain)
})

it('counts layers into a group through the parents between, and ends in a loop of parents', () => {
  const under = (id: string, parentItemId: string, fields = {}) =>
    item(id, { transformParent: { parentItemId }, ...fields })
  // `layer` reaches the group only through `null`, which is a member itself, while the group is no
  // member of its own. `loopA` and `loopB` name each other, so the walk has to end without finding
  // a group.
  const items = [
    item('group', { type: 'controller', controllerKind: 'group' }),
    under('null', 'group', { type: 'controller', controllerKind: 'null' }),
    under('layer', 'null'),
    under('loopA', 'loopB'),
    under('loopB', 'loopA'),
  ]
  expect(groupMembership(items)).toEqual(new Set(['null', 'layer']))
})

it('fits a picture into the canvas where the item sets no size of its own', () => {
  const canvas = { width: 1920, height: 1080 }
  const video = item('video', { sourceWidth: 1000, sourceHeight: 1000, transform: { x: 30, rotation: 5 } })
  // The scale is the smaller of 1920 / 1000 and 1080 / 1000, so the square becomes 1080 by 1080
  // and its anchor lies at 540.
  expect(defaultFitTransform(video, canvas, getItemIntrinsicSize(video))).toMatchObject({
    x: 30,
    y: 0,
    width: 1080,
    height: 1080,
    anchorX: 540,
    rotation: 5,
    opacity: 1,
  })
  const sized = item('text', { type: 'text', transform: { width: 200, height: 50, anchorY: 0 } })
  // The item's own width of 200 sets the anchor to 100, and an anchor of 0 is kept as a value, not
  // taken as missing.
  expect(defaultFitTransform(sized, canvas)).toMatchObject({ width: 200, anchorX: 100, anchorY: 0 })
  // A side of 0 counts as no size at all.
  expect(getItemIntrinsicSize(makeClip('v', 'V1', 0, 1), { width: 640, height: 0 })).toBeNull()
})
