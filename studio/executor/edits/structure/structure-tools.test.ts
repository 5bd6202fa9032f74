/*
 * Runs the tools that rearrange clips against a small timeline and compares the receipts and the
 * stores afterwards. Each test starts from the same fixture: a run of three shots, a gap, a later
 * clip, a linked picture and sound, and a title over the first shot. Positions are in frames at 30
 * per second, and several tests change clips directly in the stores first to reach a particular
 * case. Refusals are recognised by a part of their message.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { CaptionItem } from '@/document/records'
import { linkItems } from '@/editing/clips/links'
import { splitItem } from '@/editing/clips/split'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { openEditor, startRun } from '../../core/editor-fixture'

beforeEach(() => {
  openEditor()
  const media = { id: 'media', fileName: 'film.mp4' } as never
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: { media } })
  // The shots a, b and c touch at 100 and 150, and frames 240 to 300 on V1 are empty. Most
  // expected positions below follow from these numbers. V4 to V7 and A2 are free tracks for copies
  // and extra layers.
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { sourceDuration: 2000 }),
      makeClip('b', 'V1', 100, 150, { sourceDuration: 2000 }),
      makeClip('c', 'V1', 150, 240),
      makeClip('late', 'V1', 300, 400),
      makeClip('p', 'V2', 500, 600, { linkedGroupId: 'pair' }),
      makeClip('sound', 'A1', 500, 600, { linkedGroupId: 'pair' }),
      makeClip('title', 'V3', 0, 50, { type: 'text', text: 'Hi', mediaId: undefined }),
    ],
    tracks: { V3: { order: -1 }, V4: {}, V5: {}, V6: {}, V7: {}, A2: {} },
  })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)
/**
 * Writes past the tools and their checks, so a test can set up states that a tool would refuse to
 * make.
 */
const place = (id: string, patch: ItemPatch) => ItemsStore.getState()._updateItem(id, patch)
const starts = (...ids: string[]) => ids.map((id) => item(id)?.from)
/**
 * Each call gets a run of its own, so nothing carries over between calls except what is in the
 * stores.
 */
const call: ReturnType<typeof startRun>['call'] = (...request) => startRun().call(...request)

it('copies a block with its linked sound to other tracks', async () => {
  const request = { itemIds: ['p'], atFrame: 550 }
  // Only p is named, yet its linked sound comes along, so a map without A1 is refused.
  const onlyPicture = [{ sourceTrackId: 'V2', targetTrackId: 'V4' }]
  expect(await call('duplicate_clips', { ...request, trackMap: onlyPicture })).toMatchObject({
    summary: expect.stringContaining('trackMap must name every source track'),
  })
  // Without a map the copy would stay on V2 at 550 to 650, over the original's 500 to 600.
  expect(await call('duplicate_clips', request)).toMatchObject({
    summary: expect.stringContaining('overlaps another clip'),
  })
  const trackMap = [...onlyPicture, { sourceTrackId: 'A1', targetTrackId: 'A2' }]
  const copied = await call('duplicate_clips', { ...request, trackMap })
  const { copies } = copied.data as { copies: { itemId: string; trackId: string }[] }
  expect(copies.map(({ trackId }) => trackId)).toEqual(['V4', 'A2'])
  // The copy starts at 550 while its source still starts at 500: only its place changes.
  expect(item(copies[0]!.itemId)).toMatchObject({ from: 550, sourceStart: 500 })
  expect(item(copies[0]!.itemId)?.linkedGroupId).toBe(item(copies[1]!.itemId)?.linkedGroupId)
})

it('copies a group with its layers', async () => {
  const box = { type: 'controller', controllerKind: 'group' } as object
  const held = { type: 'shape', transformParent: { parentItemId: 'box' } } as object
  ItemsStore.getState()._addItems([makeClip('box', 'V4', 0, 50, box), makeClip('held', 'V5', 0, 50, held)])
  // Only the group's controller is named; the layer held by it has to follow.
  const copied = await call('duplicate_clips', { itemIds: ['box'], atFrame: 1000 })
  const { copies } = copied.data as { copies: { itemId: string }[] }
  expect(copies).toHaveLength(2)
  // The copied layer must point to the copied controller, as otherwise moving the old group would
  // move the copy.
  expect(item(copies[1]!.itemId)?.transformParent?.parentItemId).toBe(copies[0]!.itemId)
})

it('copies keys and inner transitions with the block', async () => {
  TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b')])
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 5, 0.5)
  const copied = await call('duplicate_clips', { itemIds: ['b', 'a'], atFrame: 1000 })
  // The copies are listed in the order of the request. The earliest clip, a, lands on 1000, and b
  // keeps its distance of 100 frames.
  expect(copied).toMatchObject({
    status: 'success',
    data: { copies: [{ fromFrame: 1100 }, { fromFrame: 1000 }] },
  })
  // One original and one copy: the transition is copied because both of its clips are in the
  // block.
  expect(TransitionsStore.getState().transitions).toHaveLength(2)
  expect(KeyframesStore.getState().keyframes).toHaveLength(2)
})

it('reorders a run with the titles over it, whose broken transitions go', async () => {
  // Each cue lies over a different shot: second 1 over a, second 4 over b and second 6 over c.
  const cues = [1, 4, 6].map((startSeconds) => ({
    id: `${startSeconds}`,
    startSeconds,
    endSeconds: startSeconds + 1,
    text: '',
  }))
  // The banner spans the cut at frame 100 and so belongs to no single shot. The subtitle clip
  // covers the whole run, so its cues have to move one by one.
  ItemsStore.getState()._addItems([
    makeClip('banner', 'V4', 90, 110, { type: 'text', text: 'Hi' }),
    makeClip('lines', 'V5', 0, 400, {
      type: 'subtitle',
      source: { type: 'subtitle-import' },
      cues,
    } as object),
  ])
  TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b'), makeCrossfade('b', 'c')])
  const reordered = await call('reorder_clips', { itemIds: ['c', 'a', 'b'] })
  expect(reordered).toMatchObject({
    status: 'success',
    summary: expect.stringContaining('with what lies over each (1); what lies over several stays (1)'),
    data: { removedTransitionIds: ['b-c'], stayedOverClips: [{ id: 'banner', from: 90 }] },
  })
  // The lengths are 90, 100 and 50, so c starts at 0, a at 90 and b at 190. The run still ends at
  // 240, so the later clip stays; the title travels with a.
  expect(starts('c', 'a', 'b', 'late', 'title')).toEqual([0, 90, 190, 300, 90])
  const lines = item('lines') as CaptionItem
  // Shot c moves 150 frames or 5 s earlier, so its cue goes from 6 to 1. Shots a and b move 90
  // frames or 3 s later, giving 4 and 7, and the cues end up sorted by time.
  expect(lines.cues.map(({ id, startSeconds }) => [id, startSeconds])).toEqual([
    ['6', 1],
    ['1', 4],
    ['4', 7],
  ])
  // Shots a and b still touch in the new order, while b and c no longer do.
  expect(TransitionsStore.getState().transitions.map(({ id }) => id)).toEqual(['a-b'])
  stepEditorHistory('undo')
  expect(starts('a', 'b', 'c')).toEqual([0, 100, 150])
  // The gap from 240 to 300 lies between these two, so they are not one run.
  expect(await call('reorder_clips', { itemIds: ['late', 'c'] })).toMatchObject({
    summary: expect.stringContaining('complete contiguous run'),
  })
})

it('reorders titles without the shots under them', async () => {
  // Stretched to frame 100, the title touches the next one and both form a run on V3.
  place('title', { durationInFrames: 100 })
  ItemsStore.getState()._addItems([makeClip('subtitle', 'V3', 100, 150, { type: 'text', text: 'Ho' })])
  await call('reorder_clips', { itemIds: ['subtitle', 'title'] })
  // What lies over a clip moves with it, but not what lies under: the shots keep their starts.
  expect(starts('subtitle', 'title', 'a', 'b', 'c')).toEqual([0, 50, 0, 100, 150])
})

it('joins the pieces of a linked pair, and no others', async () => {
  // The split also divides the linked sound, which is why one request leads to two joins below.
  splitItem('p', 540)
  const [, right] = ItemsStore.getState().itemsByTrackId.get('V2')!
  // The right piece is named first on purpose; the left one is kept whatever the order.
  const joined = await call('join_clips', { itemIds: [right!.id, 'p'] })
  expect(joined).toMatchObject({
    status: 'success',
    data: { joins: [{ retainedItemId: 'p', removedItemId: right!.id }, { retainedItemId: 'sound' }] },
  })
  expect([spansOnTrack('V2'), spansOnTrack('A1')]).toEqual([[[500, 600]], [[500, 600]]])
  expect(item('p')).toMatchObject({ sourceStart: 500, sourceEnd: 600 })
  // These two touch, but they were not split from one clip, so touching alone is not enough.
  expect(await call('join_clips', { itemIds: ['a', 'b'] })).toMatchObject({
    summary: expect.stringContaining('Join only pieces that were split from one clip.'),
  })
  expect(await call('join_clips', { itemIds: ['c', 'late'] })).toMatchObject({
    summary: expect.stringContaining('no gap or omitted source time'),
  })
})

// Each row spoils one condition for two pieces that could otherwise be joined. A start of 545
// leaves frames 540 to 545 empty, and a source start of 510 leaves 30 source frames for a piece 40
// frames long.
it.each<[string, (right: string) => void, string]>([
  ['on another track', (right) => place(right, { trackId: 'V4' }), 'two different audio/video segments on'],
  ['of other footage', (right) => place(right, { mediaId: 'other' }), 'not different footage'],
  ['that leaves a gap', (right) => place(right, { from: 545 }), 'no gap or omitted source time'],
  ['that is reversed', (right) => place(right, { isReversed: true }), 'Joining requires forward clips'],
  ['with too short a source', () => place('p', { sourceStart: 510 }), 'inconsistent source timing'],
  ['that shares one group', (right) => linkItems(['p', right]), 'not larger linked groups'],
])('refuses to join a piece %s', async (_, change, message) => {
  splitItem('p', 540)
  // The new piece's id is made during the split, so it is looked up as the second clip on the
  // track.
  const { id } = ItemsStore.getState().itemsByTrackId.get('V2')![1]!
  change(id)
  expect((await call('join_clips', { itemIds: ['p', id] })).summary).toContain(message)
})

it('joins keyed pieces, and refuses those with different treatment', async () => {
  splitItem('a', 40)
  const [, right] = ItemsStore.getState().itemsByTrackId.get('V1')!
  const request = { itemIds: ['a', right!.id] }
  // A volume on one piece alone would be lost or spread by a join, so the tool refuses.
  ItemsStore.getState()._updateItem(right!.id, { volume: -6 })
  expect((await call('join_clips', request)).summary).toContain('different authored properties')
  ItemsStore.getState()._updateItem(right!.id, { volume: undefined })
  KeyframesStore.getState()._addKeyframe(right!.id, 'opacity', 5, 0.5)
  expect((await call('join_clips', request)).status).toBe('success')
  // The right piece began 40 frames into the clip, so its key at 5 becomes 45 in the joined one.
  expect(KeyframesStore.getState().getKeyframesForItem('a')?.properties[0]?.keyframes).toMatchObject([
    { frame: 45, value: 0.5 },
  ])
})

it('closes gaps together with the tracks that move along', async () => {
  const gap = { trackId: 'V1', fromFrame: 240, toFrame: 300 }
  const closed = await call('close_gap', gap)
  expect(closed).toMatchObject({ status: 'success', data: { removedTimelineFrames: 60 } })
  // All later clips move 60 frames left, including the linked pair on other tracks: 500 becomes
  // 440.
  expect(starts('a', 'late', 'p', 'sound')).toEqual([0, 240, 440, 440])
  // The later clip now occupies frames 240 to 300, so the same request fails.
  expect((await call('close_gap', gap)).summary).toContain('The gap is not empty')
  stepEditorHistory('undo')
  // This range begins where the first one ends, at 250, and ranges that share an edge are refused.
  const touching = { fromFrame: 250, toFrame: 260 }
  expect(
    await call('close_gaps', {
      trackId: 'V1',
      gaps: [{ ...gap, trackId: undefined, toFrame: 250 }, touching],
    }),
  ).toMatchObject({ status: 'invalid' })
  await call('close_gaps', { trackId: 'V1', gaps: [touching, { fromFrame: 270, toFrame: 280 }] })
  // Two separate parts of the gap, 10 frames each, are taken out, so the clip moves from 300 to
  // 280 and 40 empty frames remain.
  expect(starts('late')).toEqual([280])
})

it('moves groups, compound clips and animated layers up as they are, and cuts between source frames', async () => {
  const box = { x: 0, y: 0, width: 100, height: 100, rotation: 0, opacity: 1 }
  const bond = { childLocalReference: box, childWorldReference: box, parentReference: box }
  const layers: [string, ItemPatch][] = [
    ['group', { type: 'controller', controllerKind: 'group', transform: box, groupStyle: {} } as ItemPatch],
    [
      'grouped',
      { type: 'text', text: 'Hi', transform: box, transformParent: { parentItemId: 'group', ...bond } },
    ],
    ['scene', { type: 'composition', compositionId: 'scene' }],
    ['bed', { type: 'image', fadeIn: 1, audioDucking: { duckOthersDb: -9 } } as ItemPatch],
  ]
  // The bed begins at 200 and so spans the gap, while the other layers start at 320, after it.
  ItemsStore.getState()._addItems(
    layers.map(([id, fields], at) => makeClip(id, `V${4 + at}`, id === 'bed' ? 200 : 320, 400, fields)),
  )
  // The song also runs across the gap, so closing it has to cut the song; the summary names its
  // track.
  ItemsStore.getState()._addItem(makeClip('song', 'A2', 200, 400))
  KeyframesStore.getState()._addKeyframe('group', 'x', 5, 50)
  // The source runs at 25 fps, so 75 source frames fill the clip's 90 timeline frames: both last 3
  // s.
  place('c', { sourceFps: 25, sourceEnd: 225 })
  const closed = await call('close_gap', { trackId: 'V1', fromFrame: 240, toFrame: 299 })
  expect(closed).toMatchObject({
    status: 'success',
    summary: expect.stringContaining('Also cut: “A2”.'),
    data: { removedTimelineFrames: 59 },
  })
  // The gap is 59 frames long, one short of the empty space: 300 becomes 241, and 320 becomes 261.
  expect(starts('late', 'group', 'grouped', 'scene')).toEqual([241, 261, 261, 261])
  expect(item('grouped')?.transformParent?.parentItemId).toBe('group')
})

it('takes whole clips out with their time', async () => {
  // The title lies over a shot that runs on, so removing it frees no time.
  const overlay = await call('ripple_delete_clips', { itemIds: ['title'] })
  expect(overlay.summary).toContain('they leave no gap to close')
  const deleted = await call('ripple_delete_clips', { itemIds: ['b'] })
  expect(deleted).toMatchObject({
    status: 'success',
    data: { removedItemIds: ['b'], removedTimelineFrames: 50 },
  })
  // The deleted shot took 50 frames, and everything after it moves left by that much, on the other
  // tracks too.
  expect(starts('a', 'c', 'late', 'p', 'sound')).toEqual([0, 100, 250, 450, 450])
  // The refused call must leave no Undo step behind, so only the delete counts.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('links clips with their groups, and separates them again', async () => {
  expect(await call('link_clips', { itemIds: ['p', 'sound'] })).toMatchObject({
    status: 'no-op',
    summary: 'These clips already share a link group.',
  })
  const linked = await call('link_clips', { itemIds: ['a', 'p'] })
  // Linking to p brings in its whole group, so the sound is selected although it was not named.
  expect(linked).toMatchObject({
    status: 'success',
    data: { linked: true, selectedItemIds: ['a', 'p', 'sound'] },
  })
  expect(new Set(['a', 'p', 'sound'].map((id) => item(id)?.linkedGroupId)).size).toBe(1)
  const unlinked = await call('unlink_clips', { itemIds: ['sound', 'b'] })
  expect(unlinked).toMatchObject({ status: 'success', data: { linked: false } })
  // Naming the sound separates the picture too. Afterwards p is a group of its own, named by its
  // own id, with its embedded audio muted.
  expect(item('p')).toMatchObject({ linkedGroupId: 'p', embeddedAudioMuted: true })
  expect(await call('unlink_clips', { itemIds: ['p'] })).toMatchObject({ status: 'no-op' })
})

it('turns sound round with its checks, and knows what plays that way already', async () => {
  useTimelineStore.setState({ linkedSelectionEnabled: false })
  // The source rate is given because a change of direction is refused without one.
  const lone = makeClip('lone', 'A2', 0, 60, { sourceFps: 30 })
  ItemsStore.getState()._addItem(lone)
  expect(await call('reverse_clips', { itemIds: ['lone'], reversed: true })).toMatchObject({
    status: 'success',
    data: { reversedItemIds: ['lone'] },
  })
  // Only the direction changes; the source bounds stay at 0 and 60.
  expect(item('lone')).toMatchObject({ isReversed: true, sourceStart: 0, sourceEnd: 60 })
  expect(await call('reverse_clips', { itemIds: ['lone'], reversed: true })).toMatchObject({
    status: 'no-op',
  })
  await call('reverse_clips', { itemIds: ['lone'], reversed: false })
  // Turning back removes the fields instead of setting them to false. The pattern leaves out the
  // first letter to match both spellings, with and without a capital.
  expect(Object.keys(item('lone')!).filter((field) => /everse/.test(field))).toEqual([])
})

it('refuses a freeze that would leave linked clips behind before it takes a picture', async () => {
  // The later clip now shares a group with p and sound. A freeze on V1 would push it 30 frames on
  // while its companions on other tracks stayed.
  place('late', { linkedGroupId: 'pair' })
  const receipt = await call('freeze_frame', { itemId: 'a', atFrame: 50, durationFrames: 30 })
  expect(receipt).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('Freeze shifts one track only'),
  })
})
