/*
 * Runs prepared edits against a small timeline and checks the spans, ids and undo steps they
 * leave. Before each test V1 holds v, next and last end to end up to frame 100, with a crossfade
 * between the latter two, and A1 holds a, the sound linked to v. Helpers build a valid edit or
 * freeze, of which a test overrides just the fields that matter to it. Refused edits must leave
 * nothing behind: the items stay the same array, or the undo stack stays empty.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { PreparedFreeze } from '../records'
import { checkCompanionSync, checkGapEmpty, checkNewStart } from './edit-checks'
import { commitFreezeFrame } from './freeze-frame'
import { applyPreparedSourceEdit, type PreparedSourceEdit } from './prepared-edits'

const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!

beforeEach(() => {
  fillTimeline({
    items: [
      makeClip('v', 'V1', 0, 40, { linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 0, 40, { linkedGroupId: 'pair' }),
      makeClip('next', 'V1', 40, 60),
      makeClip('last', 'V1', 60, 100),
    ],
    tracks: { V2: { locked: true } },
  })
  TransitionsStore.getState().setTransitions([makeCrossfade('next', 'last', 6)])
})

describe('applyPreparedSourceEdit', () => {
  const prepare = (change: Partial<PreparedSourceEdit> = {}): PreparedSourceEdit => ({
    mode: 'insert',
    items: [makeClip('new', 'V1', 20, 45)],
    tracks: ItemsStore.getState().tracks,
    atFrame: 20,
    durationFrames: 25,
    ...change,
  })

  it('inserts: cuts there and moves the rest right, on the ripple tracks too', () => {
    const result = applyPreparedSourceEdit(prepare({ rippleTrackIds: ['A1'] }))
    // v is cut at 20, and its right piece and the clips after it move by 25 frames. A1 gets no new
    // clip, only a gap from 20 to 45.
    expect(spansOnTrack('V1')).toEqual([
      [0, 20],
      [20, 45],
      [45, 65],
      [65, 85],
      [85, 125],
    ])
    expect(spansOnTrack('A1')).toEqual([
      [0, 20],
      [45, 65],
    ])
    // The right pieces are a linked group of their own: had they kept the group of the left ones,
    // four members would be found here.
    const [right] = result.splitIds!
    expect(linkedGroupMembers(ItemsStore.getState().items, right!).map((item) => item.trackId)).toEqual([
      'V1',
      'A1',
    ])
    expect(result).toMatchObject({ insertedIds: ['new'], removedIds: [], removedTransitionIds: [] })
    // Cutting, moving and adding together are one step to undo.
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  })

  it('overwrites: replaces the span, nothing moves', () => {
    const items = [makeClip('new', 'V1', 20, 70)]
    const result = applyPreparedSourceEdit(prepare({ mode: 'overwrite', items, durationFrames: 50 }))
    // The cuts fall at 20 and 70. All of next lies between them and goes, and its crossfade with
    // it; the last clip keeps 70 to 100.
    expect(spansOnTrack('V1')).toEqual([
      [0, 20],
      [20, 70],
      [70, 100],
    ])
    expect(result.removedIds).toContain('next')
    expect(result.removedTransitionIds).toEqual(['next-last'])
  })

  // The append at 20 meets v, which lasts until 40. With 30 frames declared the span ends at 50,
  // but the clip at 45.
  it.each([
    ['a lost track', () => ({ tracks: [] }), 'cannot replace existing tracks'],
    [
      'a locked target',
      () => ({ items: [makeClip('new', 'V2', 20, 45)] }),
      'must be an unlocked media track',
    ],
    ['an id in use', () => ({ items: [makeClip('v', 'V1', 20, 45)] }), 'no longer match their placement'],
    ['an occupied place', () => ({ mode: 'append' as const }), 'Append placement is no longer empty'],
    ['a part left open', () => ({ durationFrames: 30 }), 'do not fill the declared placement bounds'],
    [
      'new clips over each other',
      () => ({ items: [makeClip('new', 'V1', 20, 45), makeClip('more', 'V1', 30, 40)] }),
      'overlap on the same track',
    ],
  ])('refuses %s before anything is written', (_name, change, message) => {
    const { items } = ItemsStore.getState()
    expect(() => applyPreparedSourceEdit(prepare(change()))).toThrow(message)
    expect(ItemsStore.getState().items).toBe(items)
  })
})

describe('commitFreezeFrame', () => {
  // Reads v from the store at each call, because a freeze is accepted only for the record that is
  // there now.
  const freeze = (change: Partial<PreparedFreeze> = {}): PreparedFreeze => ({
    item: itemOf('v'),
    atFrame: 10,
    durationFrames: 60,
    fps: 30,
    media: { id: 'still', fileName: 'still.png', mimeType: 'image/png', duration: 0 },
    src: 'blob:still',
    sampleTimeSeconds: 0,
    discard: vi.fn(),
    ...change,
  })

  it('holds the still between the pieces; sound stays where it is', () => {
    const placed = commitFreezeFrame(freeze())
    // v is cut at 10. Its other 30 frames and the clips behind it move by the 60 of the hold, so
    // next goes from 40 to 100.
    expect(spansOnTrack('V1')).toEqual([
      [0, 10],
      [10, 70],
      [70, 100],
      [100, 120],
      [120, 160],
    ])
    expect(spansOnTrack('A1')).toEqual([[0, 40]])
    expect(itemOf(placed!.freezeItemId)).toMatchObject({ type: 'image', mediaId: 'still', from: 10 })
    // The moved piece of v itself is not listed.
    expect(placed?.shiftedItemIds).toEqual(['next', 'last'])
  })

  it('looks as the clip does at that frame', () => {
    const look = {
      crop: { left: 0.2 },
      blendMode: 'screen',
      masks: [{ id: 'mask' }],
      effects: [
        {
          id: 'blur',
          enabled: true,
          effect: { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur', params: {} },
        },
      ],
    } as ItemPatch
    const transform = { x: 0, y: 5, width: 100, height: 50, rotation: 0, opacity: 1 }
    ItemsStore.getState()._updateItem('v', { ...look, transform })
    // x runs from 0 at frame 0 to 120 at frame 30, so at the frozen frame 10 it is 40. The still
    // has that value in its transform, in place of the 0 set above.
    const slide = [0, 30].map((frame) => ({
      id: `${frame}`,
      frame,
      value: frame * 4,
      easing: 'linear' as const,
    }))
    KeyframesStore.getState().setKeyframes([
      { itemId: 'v', properties: [{ property: 'x', keyframes: slide }] },
    ])
    const still = itemOf(commitFreezeFrame(freeze())!.freezeItemId)
    expect(still).toMatchObject({ ...look, transform: { ...transform, x: 40 } })
  })

  // A copy of v with equal contents is refused too: the record must be the very one in the store.
  // Frame 40 is the end of v, so no piece would remain on the right.
  it.each([
    ['the clip was edited', () => ({ item: { ...itemOf('v') } })],
    ['the rate changed', () => ({ fps: 25 })],
    ['the frame is an edge', () => ({ atFrame: 40 })],
    ['the hold is no length', () => ({ durationFrames: 0.5 })],
    ['a transition is there', () => ({ item: itemOf('next'), atFrame: 58 })],
  ])('is refused when %s', (_name, change) => {
    expect(commitFreezeFrame(freeze(change()))).toBeNull()
    expect(HistoryStore.getState().undoStack).toEqual([])
  })
})

describe('checks before an edit', () => {
  // The checks are wrapped in functions because itemOf finds v only once beforeEach has run. v is
  // 40 frames long: from 60 it ends at the limit of 100, from 61 one frame beyond. Its last frame
  // is 39, so a gap from there is not empty.
  it.each([
    ['a start inside the limit', () => checkNewStart(itemOf('v'), 60, 100), false],
    ['a start beyond it', () => checkNewStart(itemOf('v'), 61, 100), true],
    ['an empty gap', () => checkGapEmpty([itemOf('v')], { start: 40, end: 50 }), false],
    ['a gap with something in it', () => checkGapEmpty([itemOf('v')], { start: 39, end: 50 }), true],
    ['sound in step', () => checkCompanionSync(itemOf('v'), itemOf('a')), false],
    [
      'sound that begins elsewhere',
      () => checkCompanionSync(itemOf('v'), makeClip('a', 'A1', 0, 40, { sourceStart: 3 })),
      true,
    ],
  ])('%s', (_name, check, refuses) => expect(check() !== undefined).toBe(refuses))
})
