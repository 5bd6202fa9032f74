/*
 * Exercises cutting and joining of clips against the real stores, with only the notice presenter
 * replaced by a spy. A test fills the timeline, calls a command, then reads items, links, keys,
 * transitions, selection and undo steps back from the stores. The left piece keeps the id of the
 * clip that was cut, so the tests look it up by the old id and take the right piece from the
 * result. Because the stores are shared by all tests, the timeline is filled again before each
 * one.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { HistoryStore, runHistoryCommand, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, TransformParent } from '@/document/records'
import { addKeyframes } from '../keys/keyframe-commands'
import type { SplitResult } from '../records'
import { cutTracksAtFrame, cutTracksInSteps } from './cuts'
import { joinItems, splitAtPlayhead, splitItem, splitItemByHand, splitItemMulti } from './split'

/**
 * The `!` only quiets the type checker: an unknown id gives undefined, and the test then fails
 * where a field is read.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * Tests take the pieces by position, so they count on the store listing a track in timeline order.
 */
const onTrack = (trackId: string) => ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
/**
 * The clip itself is among the members, so a clip without companions gives one track, not an empty
 * list.
 */
const groupOf = (item: TimelineItem) =>
  linkedGroupMembers(ItemsStore.getState().items, item.id).map((member) => member.trackId)
/**
 * Installed once for the whole module; `mockClear` before each test forgets the calls but leaves
 * the presenter in place.
 */
const shown = vi.fn<(notice: Notice) => void>()
installNoticePresenter(shown)

/** A shot with its sound, then another shot. */
function fillPair(fields: Partial<TimelineItem> = {}): void {
  fillTimeline({
    items: [
      makeClip('v', 'V1', 0, 100, { ...fields, linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 0, 100, { linkedGroupId: 'pair', audioFadeIn: 1, audioFadeOut: 2 }),
      makeClip('next', 'V1', 100, 150),
    ],
  })
}

beforeEach(() => {
  // The fades differ at the two ends, 1 and 2, so a fade that lands on the wrong piece shows.
  fillPair({ fadeIn: 1, fadeOut: 2 })
  shown.mockClear()
})

describe('splitItem', () => {
  it('cuts the whole link group; the pieces behind the cut are linked anew', () => {
    const result = splitItem('v', 40)
    expect(result).toMatchObject({ leftItem: { id: 'v' }, rightItem: { from: 40, sourceStart: 40 } })
    // The slice drops `next`, which is the third clip on V1 after the cut.
    expect([spansOnTrack('V1').slice(0, 2), spansOnTrack('A1')]).toEqual([
      [
        [0, 40],
        [40, 100],
      ],
      [
        [0, 40],
        [40, 100],
      ],
    ])
    // Two tracks on each side prove two separate links. Had the right pieces kept the old link,
    // all four pieces would be listed for both.
    expect(groupOf(itemOf('v'))).toEqual(['V1', 'A1'])
    expect(groupOf(result.rightItem!)).toEqual(['V1', 'A1'])
    // The outer fades stay with the outer pieces, and the cut edge gets 0 so that the sound does
    // not dip there.
    expect(onTrack('A1').map(({ audioFadeIn, audioFadeOut }) => [audioFadeIn, audioFadeOut])).toEqual([
      [1, 0],
      [0, 2],
    ])
    expect(SelectionStore.getState().selectedItemIds).toEqual(['v', 'a'])
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  })

  // 0 and 100 are the edges of the clip: a cut there would leave an empty piece, so the frame must
  // lie strictly inside. The refusal comes before the history command runs, hence the empty undo
  // stack.
  it.each([0, 100, 150, -5])('does nothing at frame %i', (frame) => {
    expect(splitItem('v', frame)).toMatchObject({ reason: 'outside' })
    expect(HistoryStore.getState().undoStack).toEqual([])
    expect(shown).not.toHaveBeenCalled()
  })

  it('refuses a cut that the sound begins behind', () => {
    // The sound now starts at 30, so frame 20 runs through the picture alone. One companion that
    // misses the frame is enough to refuse the whole cut, unless it is a subtitle.
    ItemsStore.getState()._moveItems([{ id: 'a', from: 30 }])
    expect(splitItem('v', 20)).toMatchObject({ reason: 'outside' })
  })

  it('tells a person why it cannot cut inside a transition, and an agent silently', () => {
    TransitionsStore.getState().setTransitions([makeCrossfade('v', 'next', 10)])
    expect(splitItem('v', 96)).toMatchObject({ reason: 'in-transition' })
    expect(shown).not.toHaveBeenCalled()
    // Only this wrapper reports the refusal; `splitItem` just returns it.
    splitItemByHand('v', 96)
    expect(shown.mock.lastCall?.[0].title).toBe('Cannot split inside a transition zone')
    // Frames 94 and 96 lie on either side of the point where the zone begins in `v`. The refused
    // attempts left the clip whole, so it can still be cut here.
    expect(splitItem('v', 94)).toMatchObject({ ok: true })
  })

  it('hands the transition at its end to the last piece', () => {
    TransitionsStore.getState().setTransitions([makeCrossfade('v', 'next', 10)])
    // The left piece keeps the id `v` but now ends at 40, away from `next`. Left as it was, the
    // transition would join two clips that no longer touch.
    const right = splitItem('v', 40).rightItem!
    expect(TransitionsStore.getState().transitions).toMatchObject([
      { leftClipId: right.id, rightClipId: 'next', durationInFrames: 10 },
    ])
  })

  it('leaves the sound alone with linked selection off, and plays it once', () => {
    useTimelineStore.getState().setLinkedSelectionEnabled(false)
    const right = splitItem('v', 40).rightItem!
    expect(spansOnTrack('A1')).toEqual([[0, 100]])
    expect(groupOf(itemOf('v'))).toEqual(['V1', 'A1'])
    // The uncut sound still runs to 100 beneath the right piece, which is no longer linked to it.
    // Without the mute, the picture's own sound would be heard on top.
    expect(right.embeddedAudioMuted).toBe(true)
    expect(groupOf(right)).toEqual(['V1'])
  })

  it.each([
    ['sound', 'a', 'v'],
    ['picture', 'v', 'a'],
  ])('keeps the later piece linked where the %s begins first', (_, early, late) => {
    useTimelineStore.getState().setLinkedSelectionEnabled(false)
    // The later clip starts at 30 and still ends at 100, in step with the source. A cut of the
    // early one at 20 therefore leaves a left piece that ends before the later clip begins, and
    // the link has to go with the right piece.
    ItemsStore.getState()._updateItem(late, { from: 30, sourceStart: 30, durationInFrames: 70 })
    const { leftItem, rightItem } = splitItem(early, 20) as SplitResult
    expect(groupOf(itemOf(late))).toEqual(groupOf(rightItem))
    expect(groupOf(rightItem)).toHaveLength(2)
    expect(groupOf(leftItem)).toHaveLength(1)
    // Only a picture carries embedded sound to mute, so a left piece of the sound clip has the
    // field unset rather than false.
    expect(leftItem.embeddedAudioMuted).toBe(early === 'v' || undefined)
  })

  it('refuses when the sound lies on a locked track', () => {
    fillTimeline({ items: ItemsStore.getState().items, tracks: { A1: { locked: true } } })
    // The clip asked for is free; the lock of its companion alone stops the cut, and the result
    // names that track.
    expect(splitItem('v', 40)).toEqual({ ok: false, reason: 'locked', track: 'A1' })
  })
})

it('cuts everything under the playhead, each group once', () => {
  const items = [
    ...ItemsStore.getState().items,
    makeClip('title', 'V2', 20, 60),
    makeClip('locked', 'V3', 0, 90),
  ]
  fillTimeline({ items, tracks: { V3: { locked: true } } })
  PlaybackStore.getState().setCurrentFrame(50)
  // Decides which group ends up selected. Without a story track, the last group cut, here the
  // title, would be chosen.
  SelectionStore.setState({ activeTrackId: 'V1' })
  // Counts link groups, not clips: `v` with `a` is one, the title the other, and the locked clip
  // is passed over.
  expect(splitAtPlayhead()).toBe(2)
  expect(SelectionStore.getState().selectedItemIds).toEqual(['v', 'a'])
  expect(['V1', 'A1', 'V2', 'V3'].map((id) => onTrack(id).length)).toEqual([3, 2, 2, 1])
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  // The selected left pieces now end at 50, so the command falls back to all clips, where only the
  // locked one still runs across the frame.
  expect(splitAtPlayhead()).toBe(0)
})

it('makes several cuts in one step, without fades between the pieces', () => {
  // Duplicates aside, frames are cut from the last to the first, because `v` shrinks to its left
  // piece each time. After 30 it covers 0 to 30, so 20 and 10 still fall inside; 500 and 0 are
  // refused, which leaves three cuts.
  expect(splitItemMulti('v', [10, 30, 20, 0, 500])).toBe(3)
  expect(spansOnTrack('V1').slice(0, 4)).toEqual([
    [0, 10],
    [10, 20],
    [20, 30],
    [30, 100],
  ])
  expect(onTrack('V1').map(({ fadeIn, fadeOut }) => [fadeIn, fadeOut])).toEqual([
    [1, 0],
    [0, 0],
    [0, 0],
    [0, 2],
    [undefined, undefined],
  ])
  expect(onTrack('V1').slice(0, 4).map(groupOf)).toEqual(Array(4).fill(['V1', 'A1']))
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

describe('joinItems', () => {
  it('puts pieces and their sound back together, as if they had never been cut', () => {
    fillPair()
    TransitionsStore.getState().setTransitions([makeCrossfade('v', 'next', 10)])
    const before = ItemsStore.getState().items
    splitItemMulti('v', [30, 60])
    const pieces = onTrack('V1').slice(0, 3)
    // Both ends of this crossfade become `v` in the merge. It must vanish, while the one to `next`
    // is handed back to `v`.
    TransitionsStore.getState()._addTransition(makeCrossfade(pieces[0]!.id, pieces[1]!.id, 4))
    joinItems(pieces.map((piece) => piece.id))
    const joined = ItemsStore.getState().items
    // `originId` is the one field allowed to differ from the uncut clips.
    expect(joined.map(({ originId: _, ...item }) => item)).toEqual(
      before.map((item) => ({ ...item, ...(item.id === 'a' && { audioFadeOut: 2 }) })),
    )
    expect(TransitionsStore.getState().transitions).toMatchObject([{ leftClipId: 'v', rightClipId: 'next' }])
  })

  it('keeps the keys that were made on each piece', () => {
    addKeyframes([0, 90].map((frame) => ({ itemId: 'v', property: 'opacity', frame, value: 1 })))
    // Keys count from the start of their clip, so the key at 90 becomes 50 in the right piece. The
    // value set there below replaces it.
    const right = splitItem('v', 40).rightItem!
    addKeyframes([
      { itemId: 'v', property: 'opacity', frame: 10, value: 0.2 },
      { itemId: right.id, property: 'opacity', frame: 50, value: 0.5 },
      { itemId: right.id, property: 'x', frame: 5, value: 7 },
    ])
    // Joining shifts the right piece's keys by its offset of 40: 50 returns to 90 with the new
    // value 0.5, and 5 becomes 45.
    joinItems(['v', right.id])
    const lanes = KeyframesStore.getState().getKeyframesForItem('v')!.properties
    expect(
      lanes.map(({ property, keyframes }) => [property, ...keyframes.map((key) => [key.frame, key.value])]),
    ).toEqual([
      ['opacity', [0, 1], [10, 0.2], [90, 0.5]],
      ['x', [45, 7]],
    ])
  })

  it.each(['sourceStart', 'speed'] as const)('leaves pieces apart that differ in %s', (field) => {
    const right = splitItem('v', 40).rightItem!
    ItemsStore.getState()._updateItem(right.id, { [field]: 41 })
    const { items } = ItemsStore.getState()
    joinItems(['v', right.id])
    // Compares the array itself, so even a write that changed nothing would fail.
    expect(ItemsStore.getState().items).toBe(items)
  })
})

it('cuts at many frames as if at one after the other', () => {
  // 100 is the edge between the clips on V1 and cuts nothing; 130 lies in `next` alone. Five cuts
  // make six pieces of `v` and of `a`, and `next` adds two, hence 8 and 6.
  const frames = [10, 25, 40, 55, 70, 100, 130]
  const cutWith = (cut: (trackIds: string[]) => void) => {
    fillPair()
    addKeyframes([{ itemId: 'v', property: 'opacity', frame: 30, value: 0.5 }])
    runHistoryCommand('CUT', () => cut(['V1', 'A1']))
    const { getKeyframesForItem } = KeyframesStore.getState()
    // Ids are left out, since new pieces get new ones in each run; links are compared by their
    // tracks instead.
    return ['V1', 'A1'].map((trackId) =>
      onTrack(trackId).map((item) => [
        [item.from, item.durationInFrames, item.sourceStart, item.embeddedAudioMuted, groupOf(item)],
        getKeyframesForItem(item.id)?.properties[0]?.keyframes.map(({ frame }) => frame),
      ]),
    )
  }
  const inTurn = cutWith((trackIds) => {
    for (const frame of frames) cutTracksAtFrame(trackIds, frame)
  })
  expect(cutWith((trackIds) => runAtOnce(cutTracksInSteps(trackIds, frames)))).toEqual(inTurn)
  expect(inTurn.map((pieces) => pieces.length)).toEqual([8, 6])
})

describe('what hangs on a cut clip', () => {
  // One pose serves for child and parent alike, so any later difference comes from a move made in
  // the test.
  const pose = { x: 0, y: 0, width: 1, height: 1, rotation: 0, opacity: 1 }
  const childOf = (parentItemId: string): { transformParent: TransformParent } => ({
    transformParent: {
      parentItemId,
      childLocalReference: pose,
      childWorldReference: pose,
      parentReference: pose,
    },
  })
  const cut = (trackIds: string[], frame: number) =>
    runHistoryCommand('CUT', () => cutTracksAtFrame(trackIds, frame))

  it('goes on in the right piece: keys, drivers, group states', () => {
    const layers = { v: { values: { x: 5 } } }
    fillTimeline({
      items: [
        makeClip('group', 'V2', 0, 200, {
          type: 'controller',
          controllerKind: 'group',
          groupStates: { states: [{ id: 's', name: 's', layers }], changes: [] },
        }),
        makeClip('v', 'V1', 0, 100, childOf('group')),
      ],
      keyframes: [
        {
          itemId: 'v',
          properties: [
            { property: 'opacity', keyframes: [{ id: 'k', frame: 60, value: 1, easing: 'linear' }] },
          ],
          expressions: [{ type: 'expression', targetProperty: 'rotation', source: 'time', enabled: true }],
        },
      ],
    })
    const right = cut(['V1'], 40)[0]!.result.rightItem
    // The key at 60 lies 20 frames behind the cut at 40.
    expect(KeyframesStore.getState().getKeyframesForItem(right.id)).toMatchObject({
      properties: [{ keyframes: [{ frame: 20 }] }],
      expressions: [{ targetProperty: 'rotation' }],
    })
    // Layers are keyed by clip id, so the new piece needs an entry of its own or it would drop out
    // of the state.
    expect(itemOf('group').groupStates?.states[0]?.layers).toEqual({ ...layers, [right.id]: layers.v })
  })

  it('begins at one frame of the source in picture and sound that were cut at other ages', () => {
    // At speed 0.5, the cut at 45 falls 22.5 source frames in, at 366.5. Halfway between two
    // frames, rounding that depended on `ageAtStart` could send picture and sound to different
    // ones.
    const source = { mediaId: 'film', sourceStart: 344, sourceEnd: 380, speed: 0.5, linkedGroupId: 'pair' }
    fillTimeline({
      items: [
        makeClip('v', 'V1', 0, 72, { ...source, ageAtStart: 44 }),
        makeClip('a', 'A1', 0, 72, { ...source, ageAtStart: 59 }),
      ],
    })
    const [picture, sound] = cut(['V1', 'A1'], 45).map(({ result }) => result.rightItem.sourceStart)
    expect(sound).toBe(picture)
  })

  it('follows the piece of its parent that lies with it', () => {
    fillTimeline({
      items: [
        makeClip('parent', 'V2', 0, 100, { type: 'controller', controllerKind: 'null' }),
        makeClip('across', 'V1', 0, 100, childOf('parent')),
        makeClip('before', 'V3', 0, 20, childOf('parent')),
        makeClip('behind', 'V3', 70, 90, childOf('parent')),
      ],
    })
    const second = cut(['V2'], 50)[0]!.result.rightItem.id
    const parentOf = (item: TimelineItem) => item.transformParent?.parentItemId
    // `across` starts in the left piece and stays with it, although it runs on past the cut;
    // `behind` starts at 70 and moves to the second piece.
    expect(['across', 'before', 'behind'].map((id) => parentOf(itemOf(id)))).toEqual([
      'parent',
      'parent',
      second,
    ])
    const late = cut(['V1'], 60)[0]!.result.rightItem
    expect(parentOf(late)).toBe(second)
    // Takes back only the cut at 60, so the same cut can be tried again after the parent's second
    // piece has moved.
    stepEditorHistory('undo')
    runHistoryCommand('MOVE_ITEM', () =>
      ItemsStore.getState()._updateItem(second, { transform: { ...pose, x: pose.x + 50 } }),
    )
    // Once the second piece stands elsewhere than the first, the new child piece keeps the old
    // parent, as a change of parent would make it jump at the cut.
    expect(parentOf(cut(['V1'], 60)[0]!.result.rightItem)).toBe('parent')
    // Steps back until nothing is left to undo; the change of parent must be part of the cut's own
    // history step for `behind` to get its first parent back.
    while (stepEditorHistory('undo'));
    expect(parentOf(itemOf('behind'))).toBe('parent')
  })
})
