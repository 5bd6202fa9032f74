/*
 * Checks that layers stay on a tracked subject, and markers on their clip, through edits of the
 * timeline. The tests run against the real stores: a fixture fills them, a command changes them,
 * and the keyframes or items are read back. Keys are written by follow-ups that are registered
 * once before all tests, so an edit has to pass through a history command before its effect on a
 * follower can be seen. Most numbers derive from one moving face, whose place on the canvas is
 * counted from the centre.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import { registerEditFollowUp, runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { MotionTrack, TimelineItem, TransformParent, VectorKeyframe } from '@/document/records'
import { loadExpressionEngine } from '../drivers/expressions'
import {
  attachTrackFollow,
  blurFaces,
  endTrackFollow,
  followCaptions,
  followTrack,
  moveClipMarkers,
  removeMotionTrack,
  resyncTrackFollowers,
  storeMotionTrack,
} from './track-follow'

/** Moves 10 source px a frame from the middle of a source as large as the canvas, and doubles its size. */
const face: MotionTrack = {
  id: 'face',
  label: 'Face',
  kind: 'face',
  leans: true,
  samples: [
    { frame: 0, x: 960, y: 540, width: 100, height: 100, rotation: 0 },
    { frame: 50, x: 1460, y: 540, width: 200, height: 200, rotation: 90 },
  ],
}
/**
 * The corners form a square of 200 px round the middle of the source, so on the canvas they lie at
 * -100 and 100 on both axes. The pin test counts on that.
 */
const plane: MotionTrack = {
  id: 'wall',
  label: 'Wall',
  kind: 'plane',
  samples: [
    {
      frame: 0,
      x: 960,
      y: 540,
      corners: [
        [860, 440],
        [1060, 440],
        [1060, 640],
        [860, 640],
      ],
    },
  ],
}
/**
 * Source and canvas have the same size, so a source point maps to the canvas by taking off the
 * centre: x 960 becomes 0, and 1460 becomes 500.
 */
const clip = makeClip('clip', 'V1', 0, 50, {
  sourceWidth: 1920,
  sourceHeight: 1080,
  motionTracks: [face, plane],
})
/**
 * It stands 80 px above the face at frame 0. A plain follow gives that distance up and centres it
 * on the subject; a locked one keeps it as the offset.
 */
const hat = makeClip('hat', 'V2', 0, 50, {
  type: 'shape',
  shapeType: 'rectangle',
  transform: { x: 0, y: -80, width: 60, height: 20, rotation: 0, opacity: 1 },
} as ItemPatch)

/**
 * Leaves out `targetProperty`, which the row that uses it adds.
 */
const linkTo = (sourceItemId: string) => ({
  type: 'link' as const,
  enabled: true,
  sourceItemId,
  sourceProperty: 'x',
  timeOffsetFrames: 0,
})
const script = { type: 'expression' as const, enabled: true, targetProperty: 'x' }

// Without these two the commands would change items and nothing would rewrite the keys of
// followers or the frames of markers.
beforeAll(() => {
  registerEditFollowUp('track-followers', resyncTrackFollowers)
  registerEditFollowUp('clip-markers', moveClipMarkers)
})

// Refills the stores, since the tests move, cut and remove these same items.
beforeEach(() => fillTimeline({ items: [clip, hat] }))

const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const containerOf = (id: string) => KeyframesStore.getState().getKeyframesForItem(id)
/**
 * Reads the first vector lane and takes it for the position. With no keys the map is empty, so a
 * lookup gives undefined instead of failing.
 */
const positionsOf = (id: string) =>
  new Map(
    (containerOf(id)?.vectorProperties?.[0]?.keyframes ?? []).map((key: VectorKeyframe) => [
      key.frame,
      key.value,
    ]),
  )
/**
 * The patch goes through a history command because the follow-ups run after one.
 */
const edit = (id: string, patch: ItemPatch) =>
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItem(id, patch))
const follow = (channels: Parameters<typeof attachTrackFollow>[1]['channels'], more = {}) =>
  attachTrackFollow('hat', { clipId: 'clip', trackId: 'face', channels, ...more })

it('stays on the subject through moves, trims and cuts of its clip', () => {
  follow(['position'])
  // The face moves 10 px a frame, so 20 frames into the clip it is 200 px right of the centre.
  expect(positionsOf('hat').get(20)).toEqual({ x: 200, y: 0 })
  edit('clip', { from: 10 })
  // The clip now starts at 10, so timeline frame 20 shows its frame 10: 10 times 10 px.
  expect(positionsOf('hat').get(20)).toEqual({ x: 100, y: 0 })
  edit('clip', { from: 0 })
  let right = ''
  runHistoryCommand('UPDATE_ITEM', () => {
    right = cut('clip', 30).id
  })
  // Frame 40 belongs to the right piece after the cut at 30, yet the key is the one that the whole
  // clip would give.
  expect(positionsOf('hat').get(40)).toEqual({ x: 400, y: 0 })
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._removeItems(['clip']))
  // With the named piece gone the follow passes to the piece that is left, and the keys start
  // where that piece does.
  expect(itemOf('hat').trackFollow?.clipId).toBe(right)
  expect([...positionsOf('hat').keys()][0]).toBe(30)
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._removeItems([right]))
  // No piece shows the face any more: the follow ends, but the keys it wrote last remain on the
  // layer.
  expect(itemOf('hat')).not.toHaveProperty('trackFollow')
  expect(positionsOf('hat').get(40)).toEqual({ x: 400, y: 0 })
})

it('wears a locked hat: it grows and leans with the head from where it was put', () => {
  followTrack(hat, { clipId: 'clip', trackId: 'face' }, true)
  // The offset is the hat's pivot less the place of the face, (0, -80) less (0, 0). The width of
  // 100 at that meeting is what later sizes are measured against.
  expect(itemOf('hat').trackFollow).toMatchObject({ offset: { x: 0, y: -80 }, referenceWidth: 100 })
  const [first, last] = [positionsOf('hat').get(0)!, positionsOf('hat').get(25)!]
  // At the meeting frame scale is 1 and lean is 0, so locking must not shift the hat at all.
  expect(first).toEqual({ x: 0, y: -80 })
  // Half way: 1.5 times as large, turned by 45 degrees.
  expect(last.x).toBeCloseTo(250 + 120 * Math.SQRT1_2, 1)
  // At frame 25 the face is at x 250. The offset of 80 px upwards grows to 120 and turns by 45
  // degrees, which splits it evenly into right and up.
  expect(last.y).toBeCloseTo(-120 * Math.SQRT1_2, 1)
  const valueAt = (property: string, frame: number) =>
    containerOf('hat')!.properties.find((lane) => lane.property === property)!.keyframes[frame]!.value
  // Looks a key up by its index, which equals its frame here because the lanes hold a key for each
  // frame from 0 on.
  expect([valueAt('layerScale', 25), valueAt('rotation', 25)]).toEqual([1.5, 45])
})

it('pins a picture onto a plane, wherever the follow has put it', () => {
  attachTrackFollow('hat', { clipId: 'clip', trackId: 'wall', channels: ['position', 'cornerPin'] })
  // The follow centres the hat of 60 by 20 on the plane, so its top left corner is at (-30, -10).
  // The plane's is at (-100, -100), which leaves (-70, -90) to pin.
  expect(itemOf('hat').cornerPin).toMatchObject({
    topLeft: { x: -70, y: -90 },
    bottomRight: { x: 70, y: 90 },
  })
  endTrackFollow('hat', { bake: false })
  expect(itemOf('hat')).not.toHaveProperty('cornerPin')
  // Holds for emptied lanes as well as for lanes that are gone.
  expect(containerOf('hat')?.properties.every((lane) => lane.keyframes.length === 0)).toBe(true)
})

it.each([
  ['a link', { propertyLinks: [{ ...linkTo('guide'), targetProperty: 'x' }] }, 100],
  [
    'a script that names it',
    { expressions: [{ ...script, source: 'thisComp.layer("guide").position[0]' }] },
    100,
  ],
  [
    'a script that counts layers',
    { expressions: [{ ...script, source: 'thisComp.layer(1).position[0]' }] },
    100,
  ],
])('goes along when its clip is moved by %s', async (_, drivers, expected) => {
  await loadExpressionEngine()
  const guide = makeClip('guide', 'V0', 0, 50, { type: 'controller' } as ItemPatch)
  // A lower order lies further up, so -1 makes the guide the top layer, the one that `layer(1)`
  // means.
  fillTimeline({
    items: [clip, hat, guide],
    tracks: { V0: { order: -1 } },
    keyframes: [{ itemId: 'clip', properties: [], ...drivers }],
  })
  follow(['position'])
  edit('guide', { transform: { x: 100, y: 0, width: 10, height: 10, rotation: 0, opacity: 1 } })
  // The guide moves the clip by 100, and the hat has to notice although neither it nor the clip
  // was edited.
  expect(positionsOf('hat').get(0)).toEqual({ x: expected, y: 0 })
})

it('follows a clip that follows another one', () => {
  const badge = makeClip('badge', 'V3', 0, 50, {
    type: 'image',
    sourceWidth: 100,
    sourceHeight: 100,
    transform: { x: 0, y: 0, width: 100, height: 100, rotation: 0, opacity: 1 },
    motionTracks: [
      {
        ...face,
        id: 'dot',
        samples: [
          { frame: 0, x: 50, y: 50 },
          { frame: 50, x: 50, y: 50 },
        ],
      },
    ],
  } as ItemPatch)
  // The hat comes before the badge in the list, so a pass over the items visits it before the
  // badge has its new keys. A second pass is needed to bring it along.
  fillTimeline({ items: [hat, badge, clip] })
  attachTrackFollow('badge', { clipId: 'clip', trackId: 'face', channels: ['position'] })
  attachTrackFollow('hat', { clipId: 'badge', trackId: 'dot', channels: ['position'] })
  edit('clip', { from: 10 })
  // At frame 20 the face is 10 frames into the moved clip, at x 100. The dot is the middle of the
  // badge, so badge and hat both stand there.
  expect(positionsOf('hat').get(20)).toEqual({ x: 100, y: 0 })
})

it('keeps its keys when it is asked to follow as it does', () => {
  follow(['position'])
  const keys = positionsOf('hat')
  follow(['position'])
  expect(positionsOf('hat')).toEqual(keys)
})

it('keeps the keys of a follow that is baked or whose track is gone', () => {
  follow(['position'])
  endTrackFollow('hat', { bake: true })
  // One key for each of the 50 frames that hat and clip share.
  expect(positionsOf('hat').size).toBe(50)
  follow(['position'])
  removeMotionTrack('face')
  expect(itemOf('hat')).not.toHaveProperty('trackFollow')
  expect(positionsOf('hat').size).toBe(50)
})

it.each([
  [{ trackId: 'none', channels: ['position'] }, 'Clip clip has no track none'],
  [{ trackId: 'face', channels: ['cornerPin'] }, 'Only a plane track pins corners'],
  [{ trackId: 'wall', channels: ['scale'] }, 'Only an object, face or hand track scales a layer'],
  [{ trackId: 'point', channels: ['rotation'] }, 'This track does not know how its subject leans'],
] as const)('refuses %j', ({ trackId, channels }, message) => {
  // A track that has neither size nor lean, for the last row; the other rows are refused without
  // regard to it.
  storeMotionTrack('clip', { ...face, id: 'point', kind: 'point', leans: false })
  expect(() => attachTrackFollow('hat', { clipId: 'clip', trackId, channels: [...channels] })).toThrow(
    message,
  )
  expect(() => attachTrackFollow('clip', { clipId: 'clip', trackId: 'face', channels: [] })).toThrow(
    'its own track',
  )
  // Makes the clip a child of the hat, so that following it would have the hat chase its own
  // movement.
  ItemsStore.getState()._updateItem('clip', { transformParent: { parentItemId: 'hat' } as TransformParent })
  expect(() => attachTrackFollow('hat', { clipId: 'clip', trackId: 'face', channels: [] })).toThrow(
    'already moves with this layer',
  )
})

it('follows the named clip where another piece of it plays at the same time', () => {
  const follow = { clipId: 'clip', trackId: 'face', channels: ['position' as const] }
  attachTrackFollow('hat', follow)
  const { getKeyframesForItem } = KeyframesStore.getState()
  const keys = getKeyframesForItem('hat')?.vectorProperties
  ItemsStore.getState()._updateItem('clip', { originId: 'clip' })
  // Both pieces have the same origin and cover the same frames, so either could supply the
  // samples; the clip named in the follow has to win.
  ItemsStore.getState()._addItem({ ...itemOf('clip'), id: 'over', trackId: 'V9', originId: 'clip' })
  endTrackFollow('hat', { bake: false })
  attachTrackFollow('hat', follow)
  expect(getKeyframesForItem('hat')?.vectorProperties).toEqual(keys)
})

it('blurs each face that shows, right above its clip', () => {
  const hidden = { ...face, id: 'later', samples: [{ frame: 900, x: 0, y: 0, width: 9, height: 9 }] }
  const ids = blurFaces('clip', { found: [hidden, { ...face, id: 'found' }], size: 12 })
  // The clip's own face, the hidden one and the found one are numbered in that order. The hidden
  // one gets no layer but uses up number 2.
  expect(ids.map((id) => itemOf(id).label)).toEqual(['Face blur 1', 'Face blur 3'])
  // A face box of 100 by 100 with the margins of 1.2 and 1.35.
  expect(itemOf(ids[1]!)).toMatchObject({
    transform: { width: 120, height: 135 },
    layerStyles: { backgroundBlur: { size: 12 }, fillOpacity: 0 },
    trackFollow: { trackId: 'found', channels: ['position', 'scale', 'rotation'] },
  })
  const { tracks } = ItemsStore.getState()
  const orderOf = (id: string) => tracks.find((track) => track.id === itemOf(id).trackId)!.order
  // The smaller order is the upper track.
  expect(orderOf(ids[0]!)).toBeLessThan(orderOf('clip'))
  expect(() => blurFaces('clip', { trackIds: ['later'] })).toThrow('None of the faces shows during the clip')
  expect(() => blurFaces('hat')).toThrow('Clip hat has no face track to blur')
})

it('puts captions beside their speaker, behind him when asked', () => {
  const caption = makeClip('cap', 'V3', 0, 50, {
    type: 'subtitle',
    cues: [],
    source: { type: 'transcript', clipId: 'clip' },
    captionPresentation: { recipeId: 'clean-highlight', recipeVersion: 1 },
  } as ItemPatch)
  fillTimeline({ items: [clip, hat, caption] })
  followCaptions(['cap'], { place: 'beside', behind: true })
  // The face meets the caption at x 0, which doesn't count as right of the centre, so the caption
  // goes to the right. 691 is 0.36 of the canvas width of 1920, rounded.
  expect(itemOf('cap')).toMatchObject({
    trackFollow: { place: 'right', smoothing: 3, keepInFrame: true },
    transform: { width: 691 },
    occlusion: { mode: 'behind', sourceId: 'clip' },
  })
  // Half the face plus half the caption: any less and the two would overlap.
  expect(positionsOf('cap').get(0)!.x).toBeGreaterThan(50 + 691 / 2)
  expect(() => followCaptions(['hat'], { place: 'below' })).toThrow('hat is not a caption of a clip')
})

it('moves markers with their clip, over cuts, and lets them go with it', () => {
  const marker = { id: 'm', frame: 40, color: '#000000', clipId: 'clip', clipOffset: 40 }
  MarkersStore.setState({ markers: [marker, { id: 'free', frame: 3, color: '#000000' }] })
  edit('clip', { from: 100 })
  // The clip starts at 100 and the marker sits 40 frames into it.
  expect(MarkersStore.getState().markers[0]).toMatchObject({ frame: 140 })
  runHistoryCommand('UPDATE_ITEM', () => cut('clip', 120))
  const { clipId, frame } = MarkersStore.getState().markers[0]!
  // The cut at 120 puts frame 140 in the right piece, which has an id of its own. The marker
  // changes owner without moving.
  expect([frame, clipId === 'clip']).toEqual([140, false])
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._removeItems([clipId!]))
  expect(MarkersStore.getState().markers.map(({ id }) => id)).toEqual(['free'])
})

/**
 * Puts the pieces straight into the store, so callers wrap it in a history command when followers
 * or markers should react. The left piece keeps the id of the clip.
 */
function cut(id: string, frame: number): TimelineItem {
  const { itemById, _putPieces } = ItemsStore.getState()
  const pieces = splitClip(itemById.get(id)!, frame, 30)!
  _putPieces([pieces])
  return pieces.right
}
