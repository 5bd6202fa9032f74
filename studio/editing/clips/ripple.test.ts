/*
 * Checks how time is taken out of, closed on and put into the tracks of a timeline. Nearly all
 * tests lay clips by their start and end frames into the shared stores, run one edit and read the
 * spans of each track back from there. Edits that expect a running command go through inCommand;
 * the others open their own, which is why some tests also look at the undo stack.
 */
import { describe, expect, it } from 'vitest'
import { HistoryStore, runHistoryCommand, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { FrameRange } from '../records'
import {
  clearRangeOnTrack,
  closeAllGaps,
  closeGap,
  mergeFrameIntervals,
  rippleDeleteItems,
  rippleDeleteRanges,
  rippleInsert,
  rippleShiftsForLinkedGroups,
} from './ripple'

const range = (start: number, end: number): FrameRange => ({ start, end })
/**
 * For the edits that change the stores without opening a command themselves, such as rippleInsert;
 * rippleDeleteItems must not be wrapped, as it opens its own.
 */
const inCommand = <T>(run: () => T): T => runHistoryCommand('UPDATE_ITEM', run)
const groupSizes = (trackId: string) =>
  (ItemsStore.getState().itemsByTrackId.get(trackId) ?? []).map(
    (item) => linkedGroupMembers(ItemsStore.getState().items, item.id).length,
  )

// Ranges that touch at 10 become one. The second case rounds 5.4 to 5 at both ends, which leaves
// an empty range that is dropped, and raises -3 to 0.
it.each([
  [
    [range(10, 20), range(0, 10), range(25, 30)],
    [range(0, 20), range(25, 30)],
  ],
  [[range(5.4, 5.4), range(-3, 4)], [range(0, 4)]],
])('merges ranges', (ranges, merged) => expect(mergeFrameIntervals(ranges)).toEqual(merged))

it('keeps clips in step whose picture lies on a track that only moves along', () => {
  fillTimeline({
    items: [
      makeClip('v', 'V1', 0, 70, { linkedGroupId: 'first' }),
      makeClip('a', 'A1', 0, 55, { linkedGroupId: 'first' }),
      makeClip('later v', 'V2', 70, 90, { linkedGroupId: 'second', sourceStart: 15 }),
      makeClip('later a', 'A1', 55, 90, { linkedGroupId: 'second' }),
    ],
  })
  // The picture took 0 to 70, but the later sound already stands at 55. So only 0 to 55 closes,
  // and both later clips move by 55 and keep their distance of 15.
  rippleDeleteItems(['v'])
  expect([spansOnTrack('V2'), spansOnTrack('A1')]).toEqual([[[15, 35]], [[0, 35]]])
})

it('closes no more than early sound out of sync lock can follow', () => {
  const anna = { linkedGroupId: 'anna' }
  fillTimeline({
    items: [
      makeClip('first', 'V1', 0, 80),
      makeClip('picture', 'V1', 80, 200, anna),
      makeClip('sound', 'A1', 75, 200, anna),
    ],
    tracks: { A1: { syncLock: false } },
  })
  // Closing all 80 frames would put the sound at -5. It stands from 75, so 75 frames close, and
  // the picture lands at 5.
  rippleDeleteItems(['first'])
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([[[5, 125]], [[0, 125]]])
})

/** A track being edited, and what moves along or stays. */
function fillTracks(): void {
  fillTimeline({
    items: [
      makeClip('edited', 'V1', 0, 30),
      makeClip('v', 'V2', 0, 30, { linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 0, 30, { linkedGroupId: 'pair' }),
      makeClip('free', 'V3', 0, 30),
      makeClip('locked', 'V4', 0, 30),
      makeClip('in locked group', 'V5', 0, 30),
    ],
    tracks: {
      V3: { syncLock: false },
      V4: { locked: true },
      V5: { parentTrackId: 'group' },
      group: { isGroup: true, locked: true },
    },
  })
}
/**
 * V1 belongs here too: without freedOn, rippleDeleteRanges neither cuts nor moves the edited
 * track. V3 is out of sync lock, V4 is locked, and V5 is locked through its parent group.
 */
const untouched = () => ['V1', 'V3', 'V4', 'V5'].map(spansOnTrack)

describe('on the tracks that move along', () => {
  it.each([
    {
      name: 'takes a range out',
      edit: () => rippleDeleteRanges({ editedTrackIds: ['V1'], intervals: [range(10, 20)] }),
      spans: [
        [0, 10],
        [10, 20],
      ],
    },
    {
      name: 'takes several ranges out',
      // Given out of order on purpose. What stays is 5 to 20 and 25 to 30, which move up by 5 and
      // by 10.
      edit: () => rippleDeleteRanges({ editedTrackIds: ['V1'], intervals: [range(20, 25), range(0, 5)] }),
      spans: [
        [0, 15],
        [15, 20],
      ],
    },
  ])('$name and keeps what is linked linked', ({ edit, spans }) => {
    fillTracks()
    inCommand(edit)
    expect([spansOnTrack('V2'), spansOnTrack('A1')]).toEqual([spans, spans])
    // Two, not four: after the cut each piece is linked with its counterpart alone.
    expect(groupSizes('V2')).toEqual([2, 2])
    expect(untouched()).toEqual(Array(4).fill([[0, 30]]))
  })
})

it('clears a range of one track and moves nothing', () => {
  fillTracks()
  const { removedIds, affectedIds, splits } = inCommand(() => clearRangeOnTrack('V1', range(10, 20)))
  expect(spansOnTrack('V1')).toEqual([
    [0, 10],
    [20, 30],
  ])
  // Cuts at 10 and 20 make two splits and three pieces; the middle one goes and the outer two are
  // reported as affected.
  expect([removedIds.length, affectedIds.length, splits.length]).toEqual([1, 2, 2])
})

it('makes room for an insertion', () => {
  fillTracks()
  const result = inCommand(() => rippleInsert({ trackIds: ['V2', 'A1'], atFrame: 10, durationInFrames: 5 }))
  expect(spansOnTrack('A1')).toEqual([
    [0, 10],
    [15, 35],
  ])
  // Nothing else lies behind frame 10, so the clips that moved are just the new right pieces, one
  // for each track.
  expect(result).toEqual({
    splitIds: result.movedIds,
    movedIds: [expect.any(String), expect.any(String)],
    removedIds: [],
  })
})

it('deletes clips with their sound and closes the time they took', () => {
  fillTimeline({
    items: [
      makeClip('x', 'V1', 0, 20, { sourceStart: 50, sourceEnd: 70 }),
      makeClip('v', 'V1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('y', 'V1', 40, 60),
      makeClip('song', 'A2', 0, 60),
    ],
  })
  TransitionsStore.getState().setTransitions([makeCrossfade('x', 'v', 6)])
  const before = ItemsStore.getState().items
  // Only the first two are compared, because the piece cut out of the song follows them with an id
  // made during the edit.
  expect(rippleDeleteItems(['v']).removedIds?.slice(0, 2)).toEqual(['v', 'a'])
  expect(spansOnTrack('V1')).toEqual([
    [0, 20],
    [20, 40],
  ])
  expect(spansOnTrack('A2')).toEqual([
    [0, 20],
    [20, 40],
  ])
  // The crossfade survives the loss of its right clip and now leads to the next one.
  expect(TransitionsStore.getState().transitions).toMatchObject([{ leftClipId: 'x', rightClipId: 'y' }])
  stepEditorHistory('undo')
  // It must be the very same list, so one undo step has to take back the whole edit.
  expect(ItemsStore.getState().items).toBe(before)
})

it('closes the same time on all tracks of a deletion, as far as what stays there lets it', () => {
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 0, 20),
      makeClip('next shot', 'V1', 20, 40),
      makeClip('title', 'V2', 5, 10),
      makeClip('next title', 'V2', 25, 35),
      makeClip('sign', 'V3', 0, 5),
      makeClip('kept sign', 'V3', 10, 18),
      makeClip('next sign', 'V3', 30, 35),
    ],
  })
  // All tracks close 0 to 20. The kept sign starts at 10 and can move up by 10 at most. That
  // leaves 12 free frames before the next sign, enough for it to move the full 20, from 30 to 10.
  rippleDeleteItems(['shot', 'title', 'sign'])
  expect(['V1', 'V2', 'V3'].map(spansOnTrack)).toEqual([
    [[0, 20]],
    [[5, 15]],
    [
      [0, 8],
      [10, 15],
    ],
  ])
})

it('closes the gap between shots when the recording under it goes with them', () => {
  const items = [
    makeClip('kept', 'V1', 0, 10),
    makeClip('one', 'V1', 10, 30),
    makeClip('two', 'V1', 40, 70),
    makeClip('next', 'V1', 75, 90),
    makeClip('recording', 'A1', 10, 75),
  ]
  fillTimeline({ items })
  // The recording covers the gap from 30 to 40, so 10 to 70 closes as one and the next shot moves
  // by 60. The recording's last 5 frames, after the pictures, stay open.
  rippleDeleteItems(['one', 'two', 'recording'])
  expect(spansOnTrack('V1')).toEqual([
    [0, 10],
    [15, 30],
  ])
  fillTimeline({ items })
  // With the recording kept, the gap between the shots stays, and only their own 20 and 30 frames
  // close.
  rippleDeleteItems(['one', 'two'])
  expect(spansOnTrack('V1')).toEqual([
    [0, 10],
    [25, 40],
  ])
})

it.each([
  [
    true,
    [
      { id: 'v', from: 12 },
      { id: 'a', from: 12 },
      { id: 'caption', from: 14 },
    ],
  ],
  [
    false,
    [
      { id: 'v', from: 12 },
      { id: 'a', from: 17 },
      { id: 'caption', from: 14 },
    ],
  ],
])(
  'shifts linked clips alike when groups stay together (%s), and captions with their clip',
  (keeps, moves) => {
    const items = [
      makeClip('v', 'V1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('caption', 'V2', 22, 30, { type: 'text', captionSource: { type: 'transcript', clipId: 'v' } }),
      makeClip('other', 'V1', 40, 50),
    ]
    const shifts = new Map([
      ['v', 8],
      ['a', 3],
    ])
    // Kept together, both linked clips take the larger shift of 8; otherwise the sound moves by
    // its own 3. The caption moves by the 8 of its clip either way, and a clip without a shift
    // yields no move.
    expect(rippleShiftsForLinkedGroups(items, shifts, keeps)).toEqual(moves)
  },
)

describe('gaps', () => {
  const fillGap = () =>
    fillTimeline({
      items: [
        makeClip('x', 'V1', 0, 10),
        makeClip('y', 'V1', 30, 40),
        makeClip('other', 'V2', 20, 50),
        makeClip('gone', 'V3', 12, 28),
      ],
    })

  it('closes one on all tracks that move along', () => {
    fillGap()
    // The gap runs from 10 to 30. The clip on V2 loses its frames 20 to 30, and the one on V3 lies
    // wholly inside and goes.
    expect(closeGap('V1', 15).ok).toBe(true)
    expect([spansOnTrack('V1'), spansOnTrack('V2'), spansOnTrack('V3')]).toEqual([
      [
        [0, 10],
        [10, 20],
      ],
      [[10, 30]],
      [],
    ])
  })

  // Frames 5 and 35 lie in clips, and from 40 on no clip follows that could move up. A refusal may
  // leave no undo step.
  it.each([5, 35, 40, 99])('finds none at frame %i', (frame) => {
    fillGap()
    expect(closeGap('V1', frame)).toMatchObject({ reason: 'no-gap' })
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  it('closes all of a track', () => {
    fillTimeline({
      items: [makeClip('x', 'V1', 5, 10), makeClip('y', 'V1', 20, 30), makeClip('z', 'V1', 30, 35)],
    })
    // The space before the first clip counts as a gap: the shifts are 5, 15 and 15.
    expect(closeAllGaps('V1').ok).toBe(true)
    expect(spansOnTrack('V1')).toEqual([
      [0, 5],
      [5, 15],
      [15, 20],
    ])
    expect(closeAllGaps('V1')).toMatchObject({ reason: 'no-gap' })
  })

  it('takes captions along, whatever stands in their own way', () => {
    const caption = { type: 'text', captionSource: { type: 'transcript', clipId: 'v' } } as const
    fillTimeline({
      items: [
        makeClip('v', 'V1', 20, 40),
        makeClip('title', 'V2', 0, 4, { type: 'text' }),
        makeClip('first', 'V2', 20, 25, caption),
        makeClip('second', 'V2', 30, 40, caption),
      ],
    })
    // The clip moves by the full 20. The title ends at 4, so the first caption can follow by 16
    // only; this holds back neither its clip nor the second caption.
    closeAllGaps('V1')
    expect([spansOnTrack('V1'), spansOnTrack('V2')]).toEqual([
      [[0, 20]],
      [
        [0, 4],
        [4, 9],
        [10, 20],
      ],
    ])
  })

  it.each([
    ['all gaps', () => closeAllGaps('V2')],
    ['one gap', () => closeGap('V2', 45)],
    ['a gap before them', () => closeGap('V2', 10)],
  ])('moves a title no further than captions before it that stay with their clip: %s', (kind, close) => {
    const source = { type: 'transcript', clipId: 'v' }
    // In the third case the title already touches the captions, so closing the gap from 0 to 20
    // must not push it into them.
    const from = kind === 'a gap before them' ? 40 : 50
    fillTimeline({
      items: [
        makeClip('v', 'V1', 20, 40),
        makeClip('words', 'V2', 20, 40, { type: 'subtitle', source } as object),
        makeClip('title', 'V2', from, from + 10, { type: 'text' }),
      ],
      tracks: { V1: { syncLock: false } },
    })
    close()
    expect(spansOnTrack('V2')).toEqual([
      [20, 40],
      [40, 50],
    ])
  })

  it('takes linked sound along as far as it has room', () => {
    fillTimeline({
      items: [
        makeClip('song', 'A1', 0, 12),
        makeClip('v', 'V1', 20, 30, { linkedGroupId: 'pair' }),
        makeClip('a', 'A1', 20, 30, { linkedGroupId: 'pair' }),
        makeClip('last', 'V1', 50, 60),
      ],
    })
    // The sound wants to move by 20 but has only 8 frames behind the song. The missing 12 are
    // taken from its picture too, which stops at 12, and the last clip then closes up to 22.
    closeAllGaps('V1')
    expect(spansOnTrack('V1')).toEqual([
      [12, 22],
      [22, 32],
    ])
    expect(spansOnTrack('A1')[1]).toEqual([12, 22])
  })
})

describe('linked clips stay in step', () => {
  const inStep = (...pairs: [string, string][]) => {
    const { itemById } = ItemsStore.getState()
    return pairs.map(([video, audio]) => itemById.get(audio)!.from - itemById.get(video)!.from)
  }

  it.each([
    ['later', 60],
    ['earlier', 44],
  ])('when the sound of a deleted clip ends %s than its picture', (_, soundEnd) => {
    fillTimeline({
      items: [
        makeClip('v0', 'V1', 0, 50, { linkedGroupId: 'first' }),
        makeClip('a0', 'A1', 0, soundEnd, { linkedGroupId: 'first' }),
        makeClip('v1', 'V1', 50, 100, { linkedGroupId: 'second' }),
        makeClip('a1', 'A1', soundEnd, 100, { linkedGroupId: 'second' }),
        makeClip('v2', 'V1', 120, 150, { linkedGroupId: 'third' }),
        makeClip('a2', 'A1', 120, 150, { linkedGroupId: 'third' }),
        makeClip('title', 'V2', 110, 130),
      ],
    })
    // The shift is the shorter of picture and sound: 50 where the sound ends at 60, and 44 where
    // it ends at 44. All pairs keep the distance they had, whether or not they began together.
    rippleDeleteItems(['v0'])
    expect(inStep(['v1', 'a1'], ['v2', 'a2'], ['v2', 'title'])).toEqual([soundEnd - 50, 0, -10])
    expect(ItemsStore.getState().itemById.get('v2')!.from).toBe(120 - Math.min(50, soundEnd))
  })

  it.each([
    ['go along past others that stay', 60, [10, 10, 60]],
    ['stay with it where another clip is in its way', 12, [30, 30, 12]],
  ])('and, where the track of the sound stands still, %s', (_, songFrom, places) => {
    fillTimeline({
      items: [
        makeClip('title', 'V2', 0, 20),
        makeClip('v', 'V1', 30, 60, { linkedGroupId: 'pair' }),
        makeClip('a', 'A1', 30, 60, { linkedGroupId: 'pair' }),
        makeClip('song', 'A1', songFrom, songFrom + 10),
      ],
      tracks: { A1: { syncLock: false } },
    })
    // Closing 20 frames brings the pair to 10. A song from 12 to 22 would then lie under the
    // sound, so nothing closes although the title is gone.
    rippleDeleteItems(['title'])
    const { itemById } = ItemsStore.getState()
    expect(['v', 'a', 'song'].map((id) => itemById.get(id)!.from)).toEqual(places)
    if (songFrom === 12) expect(closeGap('V1', 5)).toMatchObject({ reason: 'no-room' })
  })

  it.each([
    ['a gap closes', () => closeGap('V1', 15)],
    ['a clip on another track is deleted', () => rippleDeleteItems(['title'])],
  ])('and are refused where the sound is locked when %s', (_, edit) => {
    fillTimeline({
      items: [
        makeClip('x', 'V1', 0, 10),
        makeClip('title', 'V2', 0, 10),
        makeClip('v', 'V1', 30, 60, { linkedGroupId: 'pair' }),
        makeClip('a', 'A1', 30, 60, { linkedGroupId: 'pair' }),
      ],
      tracks: { A1: { locked: true, name: 'Voice' } },
    })
    // The locked sound could not follow its picture, so the edit is refused as a whole, before any
    // command starts.
    expect(edit()).toEqual({ ok: false, reason: 'locked', track: 'Voice' })
    expect(HistoryStore.getState().undoStack).toEqual([])
  })
})
