/*
 * Checks the edits that change where a clip starts and ends or which source it shows: trim, ripple
 * trim, roll, slip and slide. The tests fill the stores, call the commands and read spans and
 * source frames back, often for a picture and its linked sound together. An edit that asks for too
 * much goes as far as neighbours, source, keys or transitions let it, whereas a locked track stops
 * it altogether. Spans are timeline frames with the end not included.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { sourceSecondsAt } from '@/animation/values/source-time'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes } from '@/document/records'
import { CUT_FADE_SECONDS, updateTouchingNeighbours } from './edit-limits'
import { rippleTrimItem, rollingEdit, slideItem, slipEdit, trimItem } from './trim'

const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * Builds one lane of keys for an item. The frame doubles as the id of its key, so a frame should
 * appear only once in a lane.
 */
const lanes = (
  itemId: string,
  property: string,
  ...keys: [frame: number, value: number][]
): ItemKeyframes => ({
  itemId,
  properties: [
    {
      property,
      keyframes: keys.map(([frame, value]) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })),
    },
  ],
})

/** Three shots with their sound, side by side. */
function fillPairs(): void {
  const shots = [
    [0, 40],
    [40, 80],
    [80, 120],
  ] as const
  fillTimeline({
    items: shots.flatMap(([from, end], at) => [
      makeClip(`v${at}`, 'V1', from, end, { linkedGroupId: `pair${at}`, sourceStart: 100, sourceEnd: 140 }),
      makeClip(`a${at}`, 'A1', from, end, { linkedGroupId: `pair${at}`, sourceStart: 100, sourceEnd: 140 }),
    ]),
  })
}

beforeEach(fillPairs)

describe('trimItem', () => {
  // v0 ends at 40, right where v1 starts, so that start cannot go earlier, while v2 has free track
  // behind it. An end moved by -100 is held at -39, which leaves one frame of the 40.
  it.each([
    ['a later start', 'v1', 'start', 10, [50, 80], { sourceStart: 110, sourceEnd: 140 }],
    ['an earlier end', 'v1', 'end', -10, [40, 70], { sourceStart: 100, sourceEnd: 130 }],
    ['no room before a neighbour', 'v1', 'start', -10, [40, 80], { sourceStart: 100 }],
    ['nothing behind the last clip', 'v2', 'end', 10, [80, 130], { sourceEnd: 150 }],
    ['at least a frame', 'v1', 'end', -100, [40, 41], { sourceEnd: 101 }],
  ] as const)('takes the sound along: %s', (_name, id, edge, frames, [from, end], source) => {
    trimItem(id, edge, frames)
    for (const clip of [itemOf(id), itemOf(id.replace('v', 'a'))]) {
      expect([clip.from, clip.from + clip.durationInFrames]).toEqual([from, end])
      expect(clip).toMatchObject(source)
    }
  })

  it('stops where the source of any of the clips ends', () => {
    fillTimeline({
      items: [
        makeClip('v', 'V1', 50, 80, { linkedGroupId: 'pair', sourceStart: 20 }),
        makeClip('a', 'A1', 50, 80, { linkedGroupId: 'pair', sourceStart: 4 }),
      ],
    })
    // The sound has 4 frames of source before its start and the picture 20. Both move by 4, since
    // moving the picture further would put them out of step.
    trimItem('v', 'start', -10)
    expect(itemOf('v')).toMatchObject({ from: 46, sourceStart: 16 })
    expect(itemOf('a')).toMatchObject({ from: 46, sourceStart: 0 })
  })

  it('leaves the companions with linked selection off, unless forced, and takes named clips instead', () => {
    useTimelineStore.getState().setLinkedSelectionEnabled(false)
    trimItem('v0', 'start', 5)
    expect([itemOf('v0').from, itemOf('a0').from]).toEqual([5, 0])
    // The calls build on one another. After this one v0 is 30 frames long and a0 35; the next
    // takes 5 from v0 and v2, and a0 keeps its 35 because itemIds does not name it.
    trimItem('v0', 'start', 5, { forceLinked: true })
    expect([itemOf('v0').from, itemOf('a0').from]).toEqual([10, 5])
    trimItem('v0', 'end', -5, { itemIds: ['v0', 'v2'] })
    expect([itemOf('v0'), itemOf('a0'), itemOf('v2')].map((clip) => clip.durationInFrames)).toEqual([
      25, 35, 35,
    ])
  })

  it('cuts attached text to the clip and removes what is left outside', () => {
    const text = { type: 'text' as const, captionSource: { type: 'transcript' as const, clipId: 'v' } }
    fillTimeline({
      items: [
        makeClip('v', 'V1', 0, 100),
        makeClip('inside', 'V2', 10, 20, text),
        makeClip('across', 'V2', 40, 80, text),
        makeClip('outside', 'V2', 80, 100, text),
      ],
      keyframes: [lanes('outside', 'opacity', [0, 1])],
    })
    // The clip now ends at 60. The text from 40 to 80 is cut there, and the one that starts at 80
    // goes together with its keys, which would otherwise belong to no item.
    trimItem('v', 'end', -40)
    expect(spansOnTrack('V2')).toEqual([
      [10, 20],
      [40, 60],
    ])
    expect(KeyframesStore.getState().keyframes).toEqual([])
  })

  it('keeps the pictures of a clip with speed keys where they are', () => {
    const keys = lanes('v', 'speedRamp', [0, 1], [60, 3])
    fillTimeline({ items: [makeClip('v', 'V1', 0, 100, { sourceDuration: 900 })], keyframes: [keys] })
    const shownAt = (frame: number) =>
      sourceSecondsAt(itemOf('v'), frame, 30, KeyframesStore.getState().getKeyframesForItem('v'))!
    const before = [30, 50, 99].map(shownAt)
    // The new start lies inside the ramp, which runs from 0 to 60, and the frames compared are all
    // behind it. One digit in toBeCloseTo allows a difference below 0.05 seconds, which is a frame
    // and a half at 30 frames per second.
    trimItem('v', 'start', 25)
    for (const [at, frame] of [30, 50, 99].entries()) expect(shownAt(frame)).toBeCloseTo(before[at]!, 1)
  })

  it('refuses a locked track, that of the sound too', () => {
    fillTimeline({
      items: [
        makeClip('v', 'V1', 0, 50, { linkedGroupId: 'pair' }),
        makeClip('a', 'A1', 0, 50, { linkedGroupId: 'pair' }),
      ],
      tracks: { A1: { locked: true } },
    })
    // Only the track of the sound is locked, yet the picture must not move alone either, as that
    // would part the two. The same array afterwards shows that nothing was written.
    const { items } = ItemsStore.getState()
    trimItem('v', 'end', -10)
    rippleTrimItem('v', 'end', -10)
    slipEdit('v', 10)
    slideItem('v', 10)
    expect(ItemsStore.getState().items).toBe(items)
    expect(HistoryStore.getState().undoStack).toEqual([])
  })
})

describe('rollingEdit', () => {
  it('moves the cut of picture and sound in one step', () => {
    const { items } = ItemsStore.getState()
    rollingEdit('v0', 'v1', 5)
    expect(spansOnTrack('V1').slice(0, 2)).toEqual([
      [0, 45],
      [45, 80],
    ])
    expect(spansOnTrack('A1')).toEqual(spansOnTrack('V1'))
    expect(itemOf('v1')).toMatchObject({ sourceStart: 105, sourceEnd: 140 })
    expect(stepEditorHistory('undo')).toBe(true)
    expect(ItemsStore.getState().items).toBe(items)
  })

  it('stops where a transition would lose its handles', () => {
    fillTimeline({
      items: [
        makeClip('left', 'V1', 0, 40, { sourceStart: 0, sourceEnd: 40, sourceDuration: 52 }),
        makeClip('right', 'V1', 40, 80, { sourceStart: 100, sourceEnd: 140 }),
      ],
    })
    TransitionsStore.getState().setTransitions([makeCrossfade('left', 'right', 10)])
    // The left clip has 52 - 40 = 12 spare frames. A centred crossfade of 10 needs 5 of them, so
    // the cut moves by 7 instead of 20, from 40 to 47.
    rollingEdit('left', 'right', 20)
    expect(itemOf('right').from).toBe(47)
    expect(TransitionsStore.getState().transitions).toHaveLength(1)
  })
})

describe('slipEdit', () => {
  // Source 100 to 150 of 160 leaves 100 frames to go back and 10 to go forward, so -500 becomes
  // -100 and 20 becomes 10.
  it.each([
    [-20, 80],
    [20, 110],
    [-500, 0],
  ])('shows other source by %i frames, as far as there is any', (frames, sourceStart) => {
    const source = { linkedGroupId: 'pair', sourceStart: 100, sourceEnd: 150, sourceDuration: 160 }
    fillTimeline({ items: [makeClip('v', 'V1', 0, 50, source), makeClip('a', 'A1', 0, 50, source)] })
    slipEdit('v', frames)
    for (const id of ['v', 'a']) {
      expect(itemOf(id)).toMatchObject({
        from: 0,
        durationInFrames: 50,
        sourceStart,
        sourceEnd: sourceStart + 50,
      })
    }
  })

  it('moves the times of a remapped clip along, so that picture and sound stay in step', () => {
    const source = { sourceStart: 100, sourceEnd: 150, timeRemapExtrapolation: 'hold' as const }
    const keyframes = [lanes('v', 'timeRemap', [0, 2], [49, 5])]
    fillTimeline({ items: [makeClip('v', 'V1', 0, 50, source)], keyframes })
    // The first key shows second 2 and no time may fall below 0, so the slip ends after 2 seconds,
    // or 60 frames at 30 per second. The source start goes from 100 to 40 and the keys from 2 and
    // 5 to 0 and 3.
    slipEdit('v', -90)
    expect(itemOf('v').sourceStart).toBe(40)
    expect(KeyframesStore.getState().keyframes[0]?.properties[0]?.keyframes.map((key) => key.value)).toEqual([
      0, 3,
    ])
  })
})

describe('slideItem', () => {
  it('lets the neighbours take up the difference', () => {
    slideItem('v1', 15)
    expect(spansOnTrack('V1')).toEqual([
      [0, 55],
      [55, 95],
      [95, 120],
    ])
    expect(spansOnTrack('A1')).toEqual(spansOnTrack('V1'))
    expect(itemOf('v1').sourceStart).toBe(100)
  })

  // The key sits on frame 36, so v0 has to stay at least 37 frames long and can lose 3 of its 40.
  // Sliding to the right lengthens v0, and the key is no hindrance.
  it.each([
    [-10, -3],
    [10, 10],
  ])('by %i moves %i with a key near the end of the clip before it', (frames, moved) => {
    fillPairs()
    KeyframesStore.getState().setKeyframes([lanes('v0', 'opacity', [36, 1])])
    slideItem('v1', frames)
    expect(itemOf('v1').from).toBe(40 + moved)
  })
})

it.each([
  [-50, -20],
  [500, 30],
])('slides a clip without neighbours by %i as far as %i', (frames, moved) => {
  fillTimeline({
    items: [makeClip('before', 'V1', 0, 20), makeClip('v', 'V1', 40, 60), makeClip('behind', 'V1', 90, 99)],
  })
  slideItem('v', frames)
  expect(itemOf('v').from).toBe(40 + moved)
})

describe('the sound at a cut', () => {
  // A fade of exactly this length is treated as belonging to the cut and may be taken away again;
  // another length counts as set by hand.
  const cut = CUT_FADE_SECONDS
  const fadesOf = (id: string) => [itemOf(id).audioFadeIn, itemOf(id).audioFadeOut]

  /** Of one take the frames 40 to 60 were cut away. */
  function fillTake(fades: { audioFadeIn: number }): void {
    const take = { originId: 'take' }
    fillTimeline({
      items: [
        makeClip('before', 'V1', 0, 40, { ...take, audioFadeIn: 0.5, audioFadeOut: cut }),
        makeClip('behind', 'V1', 40, 80, { ...take, ...fades, sourceStart: 60, sourceEnd: 100 }),
      ],
    })
  }

  it('runs on once a trim brings back what was cut away', () => {
    fillTake({ audioFadeIn: cut })
    // The first 10 frames bring the source up to 50, still 10 short of where the next clip begins,
    // so both fades stay. The second 10 reach 60, the sound runs on, and the fades on either side
    // of the cut become 0. The fade of 0.5 at the far start is not touched.
    rippleTrimItem('before', 'end', 10)
    expect([fadesOf('before'), fadesOf('behind')]).toEqual([
      [0.5, cut],
      [cut, undefined],
    ])
    rippleTrimItem('before', 'end', 10)
    expect([fadesOf('before'), fadesOf('behind')]).toEqual([
      [0.5, 0],
      [0, undefined],
    ])
  })

  it('keeps a fade that was set by hand', () => {
    fillTake({ audioFadeIn: 1 })
    rippleTrimItem('before', 'end', 20)
    const { items } = ItemsStore.getState()
    // Going over clips that are already settled must write nothing, hence the same array. The fade
    // of 1 second stays although the sound now runs on.
    updateTouchingNeighbours(items, ['before'])
    expect(ItemsStore.getState().items).toBe(items)
    expect(fadesOf('behind')).toEqual([1, undefined])
  })
})

describe('rippleTrimItem', () => {
  it('moves clips along that are linked with it on its own track', () => {
    const linked = { linkedGroupId: 'takes', sourceEnd: 20, sourceDuration: 900 }
    fillTimeline({ items: [makeClip('a', 'V1', 0, 20, linked), makeClip('b', 'V1', 20, 40, linked)] })
    // b belongs to the group of a but follows it on the same track, so it is moved by 10 with its
    // length kept, not trimmed along.
    rippleTrimItem('a', 'end', 10)
    expect(spansOnTrack('V1')).toEqual([
      [0, 30],
      [30, 50],
    ])
  })

  it('leaves a linked picture alone that lies beside another sound of the group', () => {
    // All three now share one group, but v0 and a0 lie from 0 to 40 and a1 from 40 to 80. Being
    // linked is not enough to be trimmed along with a1.
    for (const id of ['a1', 'v0', 'a0']) ItemsStore.getState()._updateItem(id, { linkedGroupId: 'takes' })
    rippleTrimItem('a1', 'start', 10)
    expect([itemOf('a1'), itemOf('v0'), itemOf('a0')].map((clip) => clip.sourceStart)).toEqual([
      110, 100, 100,
    ])
  })

  // A start trim also leaves the clip at frame 40: its source start and length change, and the
  // later clips move to close or make room, as they do for an end trim.
  it.each([
    ['start', 10, [40, 70], [70, 110], { sourceStart: 110, sourceEnd: 140 }],
    ['start', -10, [40, 90], [90, 130], { sourceStart: 90, sourceEnd: 140 }],
    ['end', -10, [40, 70], [70, 110], { sourceStart: 100, sourceEnd: 130 }],
    ['end', 10, [40, 90], [90, 130], { sourceStart: 100, sourceEnd: 150 }],
  ] as const)('moves the later clips along: %s by %i', (edge, frames, trimmed, later, source) => {
    rippleTrimItem('v1', edge, frames)
    expect(spansOnTrack('V1')).toEqual([[0, 40], trimmed, later])
    expect(spansOnTrack('A1')).toEqual(spansOnTrack('V1'))
    expect(itemOf('v1')).toMatchObject(source)
  })

  it('lets a clip at frame 0 grow at its start', () => {
    rippleTrimItem('v0', 'start', -10)
    expect(spansOnTrack('V1')[0]).toEqual([0, 50])
    expect(itemOf('v0').sourceStart).toBe(90)
  })

  it.each([
    ['end', 20],
    ['start', -20],
  ] as const)('leaves a clip before it alone that is linked with a later one: %s by %i', (edge, frames) => {
    // Both rows end in the same spans because the trimmed clip keeps its start at 30 either way.
    // late has to move by 20, and early, though in its group, must not follow, as it lies before
    // the edit.
    const linked = { linkedGroupId: 'takes' }
    fillTimeline({
      items: [
        makeClip('early', 'V1', 0, 20, linked),
        makeClip('trimmed', 'V1', 30, 50, { sourceStart: 100, sourceEnd: 120 }),
        makeClip('late', 'V1', 50, 70, linked),
      ],
    })
    rippleTrimItem('trimmed', edge, frames)
    expect(spansOnTrack('V1')).toEqual([
      [0, 20],
      [30, 70],
      [70, 90],
    ])
  })

  it('shortens music that was cut where the clip ends', () => {
    const shots = [makeClip('v0', 'V1', 0, 40), makeClip('v1', 'V1', 40, 80), makeClip('v2', 'V1', 80, 120)]
    fillTimeline({ items: [...shots, makeClip('m0', 'A1', 0, 80), makeClip('m1', 'A1', 80, 120)] })
    // The music is not linked to the shots. m0 ends at 80 just as v1 does, so it loses the same 10
    // frames and m1 moves up with v2, which keeps the cut in the music on the cut in the picture.
    rippleTrimItem('v1', 'end', -10)
    expect(spansOnTrack('V1')).toEqual([
      [0, 40],
      [40, 70],
      [70, 110],
    ])
    expect(spansOnTrack('A1')).toEqual([
      [0, 70],
      [70, 110],
    ])
  })

  it('goes as far as linked sound on another track has room', () => {
    fillTimeline({
      items: [
        makeClip('v0', 'V1', 0, 40),
        makeClip('v1', 'V1', 40, 80, { linkedGroupId: 'pair' }),
        makeClip('song', 'A1', 0, 34),
        makeClip('a1', 'A1', 40, 80, { linkedGroupId: 'pair' }),
      ],
    })
    // Taking 20 from v0 would pull v1 back to 20, and a1 with it. The song ends at 34, so a1 has
    // only 6 frames of room, and the trim of v0 stops at 6 as well.
    rippleTrimItem('v0', 'end', -20)
    expect(spansOnTrack('V1')).toEqual([
      [0, 34],
      [34, 74],
    ])
    expect(spansOnTrack('A1')[1]).toEqual([34, 74])
  })
})
