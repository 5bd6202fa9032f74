import { beforeEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import { linkItems } from '@/editing/clips/links'
import { splitItem } from '@/editing/clips/split'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { openEditor, startRun } from '../../core/editor-fixture'

beforeEach(() => {
  openEditor()
  const media = { id: 'media', fileName: 'film.mp4' } as never
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: { media } })
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { sourceDuration: 2000 }),
      makeClip('b', 'V1', 100, 150, { sourceDuration: 2000 }),
      makeClip('c', 'V1', 150, 240),
      makeClip('late', 'V1', 300, 400),
      makeClip('p', 'V2', 500, 600, { linkedGroupId: 'pair' }),
      makeClip('sound', 'A1', 500, 600, { linkedGroupId: 'pair' }),
      makeClip('title', 'V3', 0, 50, { type: 'text', mediaId: undefined }),
    ],
    tracks: { V4: {}, A2: {} },
  })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)
const place = (id: string, patch: ItemPatch) => ItemsStore.getState()._updateItem(id, patch)
const starts = (...ids: string[]) => ids.map((id) => item(id)?.from)
const call: ReturnType<typeof startRun>['call'] = (...request) => startRun().call(...request)

it('copies a block with its linked sound to other tracks', async () => {
  const request = { itemIds: ['p'], atFrame: 550 }
  const onlyPicture = [{ sourceTrackId: 'V2', targetTrackId: 'V4' }]
  expect(await call('duplicate_clips', { ...request, trackMap: onlyPicture })).toMatchObject({
    summary: expect.stringContaining('trackMap must name every source track'),
  })
  expect(await call('duplicate_clips', request)).toMatchObject({
    summary: expect.stringContaining('overlaps another clip'),
  })
  const trackMap = [...onlyPicture, { sourceTrackId: 'A1', targetTrackId: 'A2' }]
  const copied = await call('duplicate_clips', { ...request, trackMap })
  const { copies } = copied.data as { copies: { itemId: string; trackId: string }[] }
  expect(copies.map(({ trackId }) => trackId)).toEqual(['V4', 'A2'])
  expect(item(copies[0]!.itemId)).toMatchObject({ from: 550, sourceStart: 500 })
  expect(item(copies[0]!.itemId)?.linkedGroupId).toBe(item(copies[1]!.itemId)?.linkedGroupId)
})

it('copies keys and inner transitions with the block', async () => {
  TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b')])
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 5, 0.5)
  const copied = await call('duplicate_clips', { itemIds: ['b', 'a'], atFrame: 1000 })
  expect(copied).toMatchObject({
    status: 'success',
    data: { copies: [{ fromFrame: 1100 }, { fromFrame: 1000 }] },
  })
  expect(TransitionsStore.getState().transitions).toHaveLength(2)
  expect(KeyframesStore.getState().keyframes).toHaveLength(2)
})

it('reorders a run, whose broken transitions go', async () => {
  TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b'), makeCrossfade('b', 'c')])
  const reordered = await call('reorder_clips', { itemIds: ['c', 'a', 'b'] })
  expect(reordered).toMatchObject({
    status: 'success',
    summary: expect.stringContaining('what lies over them stays (1)'),
    data: { removedTransitionIds: ['b-c'], stayedOverClips: [{ id: 'title', from: 0 }] },
  })
  expect(starts('c', 'a', 'b', 'late')).toEqual([0, 90, 190, 300])
  expect(TransitionsStore.getState().transitions.map(({ id }) => id)).toEqual(['a-b'])
  stepEditorHistory('undo')
  expect(starts('a', 'b', 'c')).toEqual([0, 100, 150])
  expect(await call('reorder_clips', { itemIds: ['late', 'c'] })).toMatchObject({
    summary: expect.stringContaining('complete contiguous run'),
  })
})

it('joins the pieces of a linked pair, and no others', async () => {
  splitItem('p', 540)
  const [, right] = ItemsStore.getState().itemsByTrackId.get('V2')!
  const joined = await call('join_clips', { itemIds: [right!.id, 'p'] })
  expect(joined).toMatchObject({
    status: 'success',
    data: { joins: [{ retainedItemId: 'p', removedItemId: right!.id }, { retainedItemId: 'sound' }] },
  })
  expect([spansOnTrack('V2'), spansOnTrack('A1')]).toEqual([[[500, 600]], [[500, 600]]])
  expect(item('p')).toMatchObject({ sourceStart: 500, sourceEnd: 600 })
  expect(await call('join_clips', { itemIds: ['a', 'b'] })).toMatchObject({
    summary: expect.stringContaining('Join only pieces that were split from one clip.'),
  })
  expect(await call('join_clips', { itemIds: ['c', 'late'] })).toMatchObject({
    summary: expect.stringContaining('no gap or omitted source time'),
  })
})

it.each<[string, (right: string) => void, string]>([
  ['on another track', (right) => place(right, { trackId: 'V4' }), 'two different audio/video segments on'],
  ['of other footage', (right) => place(right, { mediaId: 'other' }), 'not different footage'],
  ['that leaves a gap', (right) => place(right, { from: 545 }), 'no gap or omitted source time'],
  ['that is reversed', (right) => place(right, { isReversed: true }), 'Joining requires forward clips'],
  ['with too short a source', () => place('p', { sourceStart: 510 }), 'inconsistent source timing'],
  ['that shares one group', (right) => linkItems(['p', right]), 'not larger linked groups'],
])('refuses to join a piece %s', async (_, change, message) => {
  splitItem('p', 540)
  const { id } = ItemsStore.getState().itemsByTrackId.get('V2')![1]!
  change(id)
  expect((await call('join_clips', { itemIds: ['p', id] })).summary).toContain(message)
})

it('refuses to join pieces with different treatment or with keys', async () => {
  splitItem('a', 40)
  const [, right] = ItemsStore.getState().itemsByTrackId.get('V1')!
  const request = { itemIds: ['a', right!.id] }
  ItemsStore.getState()._updateItem(right!.id, { volume: -6 })
  expect((await call('join_clips', request)).summary).toContain('different authored properties')
  ItemsStore.getState()._updateItem(right!.id, { volume: undefined })
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 5, 0.5)
  expect((await call('join_clips', request)).summary).toContain('Keyframed clips cannot be joined')
})

it('closes gaps together with the tracks that move along', async () => {
  const gap = { trackId: 'V1', fromFrame: 240, toFrame: 300 }
  const closed = await call('close_gap', gap)
  expect(closed).toMatchObject({ status: 'success', data: { removedTimelineFrames: 60 } })
  expect(starts('a', 'late', 'p', 'sound')).toEqual([0, 240, 440, 440])
  expect((await call('close_gap', gap)).summary).toContain('The gap is not empty')
  stepEditorHistory('undo')
  const touching = { fromFrame: 250, toFrame: 260 }
  expect(
    await call('close_gaps', {
      trackId: 'V1',
      gaps: [{ ...gap, trackId: undefined, toFrame: 250 }, touching],
    }),
  ).toMatchObject({ status: 'invalid' })
  await call('close_gaps', { trackId: 'V1', gaps: [touching, { fromFrame: 270, toFrame: 280 }] })
  expect(starts('late')).toEqual([280])
})

it('takes whole clips out with their time', async () => {
  expect((await call('ripple_delete_clips', { itemIds: ['title'] })).summary).toContain(
    'Ripple delete currently targets whole project audio/video clips.',
  )
  const deleted = await call('ripple_delete_clips', { itemIds: ['b'] })
  expect(deleted).toMatchObject({
    status: 'success',
    data: { removedItemIds: ['b'], removedTimelineFrames: 50 },
  })
  expect(starts('a', 'c', 'late', 'p', 'sound')).toEqual([0, 100, 250, 450, 450])
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('links clips with their groups, and separates them again', async () => {
  expect(await call('link_clips', { itemIds: ['p', 'sound'] })).toMatchObject({
    status: 'no-op',
    summary: 'These clips already share a link group.',
  })
  const linked = await call('link_clips', { itemIds: ['a', 'p'] })
  expect(linked).toMatchObject({
    status: 'success',
    data: { linked: true, selectedItemIds: ['a', 'p', 'sound'] },
  })
  expect(new Set(['a', 'p', 'sound'].map((id) => item(id)?.linkedGroupId)).size).toBe(1)
  const unlinked = await call('unlink_clips', { itemIds: ['sound', 'b'] })
  expect(unlinked).toMatchObject({ status: 'success', data: { linked: false } })
  expect(item('p')).toMatchObject({ linkedGroupId: 'p', embeddedAudioMuted: true })
  expect(await call('unlink_clips', { itemIds: ['p'] })).toMatchObject({ status: 'no-op' })
})

it('turns sound round with its checks, and knows what plays that way already', async () => {
  useTimelineStore.setState({ linkedSelectionEnabled: false })
  const lone = makeClip('lone', 'A2', 0, 60, { sourceFps: 30 })
  ItemsStore.getState()._addItem(lone)
  expect(await call('reverse_clips', { itemIds: ['lone'], reversed: true })).toMatchObject({
    status: 'success',
    data: { reversedItemIds: ['lone'] },
  })
  expect(item('lone')).toMatchObject({ isReversed: true, sourceStart: 0, sourceEnd: 60 })
  expect(await call('reverse_clips', { itemIds: ['lone'], reversed: true })).toMatchObject({
    status: 'no-op',
  })
  await call('reverse_clips', { itemIds: ['lone'], reversed: false })
  expect(Object.keys(item('lone')!).filter((field) => /everse/.test(field))).toEqual([])
})

it.each<[string, object, string]>([
  ['a crop', { crop: { left: 0.1 } }, 'needs manual freeze review'],
  ['a fade', { fadeOut: 1 }, 'needs manual freeze review'],
  ['a later linked clip', {}, 'Freeze shifts one track only'],
])('refuses a freeze before it takes a picture: %s', async (_, fields, message) => {
  ItemsStore.getState()._updateItem('a', fields)
  ItemsStore.getState()._updateItem('late', { linkedGroupId: 'pair' })
  const receipt = await call('freeze_frame', { itemId: 'a', atFrame: 50, durationFrames: 30 })
  expect(receipt).toMatchObject({ status: 'invalid', summary: expect.stringContaining(message) })
})
