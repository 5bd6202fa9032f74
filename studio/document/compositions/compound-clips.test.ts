/*
 * Checks that turning clips into a compound clip and dissolving it again are inverses, apart from
 * what the compound clip itself changed in between. Before each test the shared stores are
 * refilled with one small timeline, which several tests replace with their own. A test then calls
 * createCompoundClip, reads the new composition or the wrapper clips from the stores, often edits
 * the wrapper, and ends with dissolveCompoundClip. The stores are global, so the order of calls
 * within a test matters, and a state read through getState() before a command is out of date after
 * it.
 */
import { beforeEach, expect, it } from 'vitest'
import { splitClip } from '../core/clip-pieces'
import { CompositionsStore } from '../core/compositions-store'
import { stepEditorHistory } from '../core/history'
import { ItemsStore } from '../core/items-store'
import { KeyframesStore } from '../core/keyframes-store'
import { MarkersStore } from '../core/markers-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '../core/timeline-fixture'
import { useTimelineStore } from '../core/timeline-store'
import { visibleTracks } from '../core/tracks'
import { TransitionsStore } from '../core/transitions-store'
import type { AudioEqSettings, ItemKeyframes, Marker, Track } from '../records'
import { createCompoundClip, dissolveCompoundClip } from './compound-clips'

/**
 * The keys get ids made from their frames, so equal frames give equal containers and toEqual can
 * compare a whole one.
 */
const opacityKeys = (itemId: string, ...frames: number[]): ItemKeyframes => ({
  itemId,
  properties: [
    {
      property: 'opacity',
      keyframes: frames.map((frame) => ({ id: `k${frame}`, frame, value: 1, easing: 'linear' })),
    },
  ],
})

/**
 * Stands in for the motion rules the caller passes to dissolveCompoundClip: clips are cut as if
 * nothing animated them, and no layer depends on another. Tests that need a dependency override
 * layersNeededBy.
 */
const still: Parameters<typeof dissolveCompoundClip>[1] = {
  cutClip: (item, frame, _, { fps }) => splitClip(item, frame, fps),
  layersNeededBy: () => [],
}

/**
 * Takes the raw result of createCompoundClip, which may be false, so that a refused command shows
 * up as a failed expectation on the composition and not as a type error.
 */
const compositionOf = (id: string | false) => CompositionsStore.getState().getComposition(String(id))

// Clears the compositions too, as the default name counts the stored ones: a leftover would turn
// "Compound Clip 1" into "Compound Clip 2". The clips "a" and "sound" share a link group, and the
// crossfade joins "a" and "b".
beforeEach(() => {
  CompositionsStore.getState().setCompositions([])
  fillTimeline({
    items: [
      makeClip('before', 'V1', 0, 20),
      makeClip('a', 'V1', 20, 60, { linkedGroupId: 'pair' }),
      makeClip('b', 'V1', 60, 100),
      makeClip('sound', 'A1', 20, 60, { linkedGroupId: 'pair' }),
    ],
    transitions: [makeCrossfade('a', 'b', 8)],
    keyframes: [opacityKeys('a', 0, 30)],
  })
})

it('moves clips into a composition with everything on them, and back', () => {
  // Only "a" and "b" are named; "sound" comes along through its link group. The three span frames
  // 20 to 100, which gives the length of 80, and each start moves back by 20, so "b" goes from 60
  // to 40.
  const id = createCompoundClip(undefined, ['a', 'b'])
  const composition = compositionOf(id)
  expect(composition).toMatchObject({ name: 'Compound Clip 1', durationInFrames: 80, startFrame: 20 })
  expect(composition?.items.map((item) => [item.id, item.from])).toEqual([
    ['a', 0],
    ['b', 40],
    ['sound', 0],
  ])
  // Inner tracks get new ids, so a transition that kept the outer track id would point at a track
  // the composition does not have.
  expect(composition?.transitions?.[0]?.trackId).toBe(composition?.items[0]?.trackId)
  expect(composition?.keyframes).toEqual([opacityKeys('a', 0, 30)])
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 20],
      [20, 100],
    ],
    [[20, 100]],
  ])
  // The wrappers are appended after "before", the one clip left over. They share a link group, so
  // picture and sound are selected and dissolved as a pair.
  const [, wrapper, sound] = ItemsStore.getState().items
  expect(wrapper?.linkedGroupId).toBe(sound?.linkedGroupId)

  expect(dissolveCompoundClip(wrapper!.id, still)).toBe(true)
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 20],
      [20, 60],
      [60, 100],
    ],
    [[20, 60]],
  ])
  expect(TransitionsStore.getState().transitions).toHaveLength(1)
  expect(KeyframesStore.getState().keyframes[0]?.properties[0]?.keyframes.map((key) => key.frame)).toEqual([
    0, 30,
  ])
  // Two undos reach the start, which shows that each command is one history step however many
  // stores it writes to.
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items.map((item) => item.id)).toEqual(['before', 'a', 'b', 'sound'])
})

/** What tells how the layers look and sound, the top one first. */
function layers() {
  // Sorts by order and not by place in the list, because a track may stand last in the list and
  // still lie on top. The guide switch defaults to false so that a missing value and an explicit
  // false compare as equal.
  const { items, tracks } = ItemsStore.getState()
  return tracks
    .toSorted((a, b) => a.order - b.order)
    .flatMap(({ id, visible, solo, muted, volume, guide = false, audioEq }) =>
      items
        .filter((item) => item.trackId === id)
        .map((item) => [item.id, item.from, { visible, solo, muted, volume, guide, audioEq }]),
    )
}

const audioEq = { midGainDb: -3 } as AudioEqSettings

// Each case sets a track switch that must survive the round trip. Inside, the layers keep the
// switches of their own tracks; the wrappers must land on neutral tracks, or a volume of -6 would
// count twice, once inside and once on the wrapper.
it.each<[string, Record<string, Partial<Track>>]>([
  ['that stands last in the list', { V1: { order: 1 }, V2: { order: 0 } }],
  ['that is quieter', { A1: { volume: -6 }, A2: { volume: -3 } }],
  ['with an equaliser', { A1: { audioEq }, V2: { audioEq } }],
  ['that is muted', { A2: { muted: true }, V2: { muted: true } }],
  ['that is hidden', { V2: { visible: false } }],
  ['for the preview alone', { V2: { guide: true } }],
])('leaves layers as they are in a compound clip and after it, with a track %s', (_case, tracks) => {
  fillTimeline({
    items: [
      makeClip('title', 'V1', 10, 50),
      makeClip('shot', 'V2', 0, 60),
      makeClip('song', 'A1', 0, 60),
      makeClip('voice', 'A2', 20, 40),
    ],
    tracks,
  })
  const before = layers()
  const inside = compositionOf(createCompoundClip('Scene', ['title', 'shot', 'song', 'voice']))
  const wrappers = layers()
  const neutral = { visible: true, solo: false, muted: false, volume: 0, guide: false, audioEq: undefined }
  expect(wrappers.map(([, from, switches]) => [from, switches])).toEqual([
    [0, neutral],
    [0, neutral],
  ])
  // The inner tracks are numbered anew from 0, top first, whatever their orders were outside.
  expect(inside?.tracks.map((track) => track.order)).toEqual([0, 1, 2, 3])
  // The first wrapper in layer order is the picture; dissolving it takes its linked sound away as
  // well, so the layers can equal those from before.
  dissolveCompoundClip(String(wrappers[0]![0]), still)
  expect(layers()).toEqual(before)
})

// Solo has to work on both levels: "other" stays hidden while the compound clip stands in for the
// solo track, and "shot" stays hidden again once the layers are back.
it('shows the solo track alone, inside and after', () => {
  fillTimeline({
    items: [makeClip('title', 'V1', 0, 60), makeClip('shot', 'V2', 0, 60), makeClip('other', 'V3', 0, 60)],
    tracks: { V1: { solo: true } },
  })
  createCompoundClip('Scene', ['title', 'shot'])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  // A function, as the tracks and items must be read afresh after each command.
  const shown = () =>
    visibleTracks(ItemsStore.getState().tracks).flatMap(({ id }) =>
      (ItemsStore.getState().itemsByTrackId.get(id) ?? []).flatMap((item) =>
        item.type === 'audio' ? [] : item.id,
      ),
    )
  expect(shown()).toEqual([wrapper.id])
  dissolveCompoundClip(wrapper.id, still)
  expect(shown()).toEqual(['title'])
})

it('never puts a layer above others that covered the compound clip', () => {
  fillTimeline({
    items: [makeClip('logo', 'V2', 0, 100), makeClip('title', 'V3', 0, 60), makeClip('shot', 'V4', 0, 60)],
    tracks: { V1: {} },
  })
  createCompoundClip('Scene', ['title', 'shot'])
  // Takes one of the original tracks away before dissolving, so the layers cannot simply go back
  // where they were. V1 is empty, yet "title" must not end up above "logo", which covered the
  // compound clip.
  const { tracks, setTracks, items } = ItemsStore.getState()
  setTracks(tracks.filter((track) => track.id !== 'V3'))
  dissolveCompoundClip(items.find((item) => item.type === 'composition')!.id, still)
  expect(layers().map(([id]) => id)).toEqual(['logo', 'title', 'shot'])
})

it('takes markers and what they set off along, and gives them back', () => {
  // Ids are built from the clip, so a trigger can be recognised after it has been split off and
  // joined again.
  const trigger = (itemId: string) => ({ id: `on ${itemId}`, kind: 'zoom' as const, itemId, scale: 2 })
  // The four markers cover a marker that hangs on a moving clip, one whose triggers are divided
  // between moving and staying clips, one outside the span that sets off a moving clip, and one
  // with no tie to any.
  const markers: Marker[] = [
    {
      id: 'own',
      frame: 40,
      color: '#fff',
      note: 'Smile',
      clipId: 'a',
      clipOffset: 40,
      triggers: [trigger('b')],
    },
    { id: 'shared', frame: 70, color: '#fff', triggers: [trigger('before'), trigger('b')] },
    { id: 'over', frame: 5, color: '#fff', triggers: [trigger('b')] },
    { id: 'plain', frame: 5, color: '#fff' },
  ]
  MarkersStore.getState().setMarkers(markers)
  // The span starts at 20, so frame 40 becomes 20 and frame 70 becomes 50. The marker "over" lies
  // at 5, before the span, and is put at 80, the end of the composition.
  const inside = compositionOf(createCompoundClip('Scene', ['a', 'b']))
  expect(inside?.markers).toEqual([
    { ...markers[0], frame: 20 },
    { ...markers[1], frame: 50, triggers: [trigger('b')] },
    // Its zoom had ended before the clip began.
    { ...markers[2], frame: 80 },
  ])
  // "shared" stays with the trigger of the clip that stayed, and "over" stays as a bare marker
  // without its trigger. "own" is gone from here, as its clip moved.
  expect(MarkersStore.getState().markers).toEqual([
    { ...markers[1], triggers: [trigger('before')] },
    { id: 'over', frame: 5, color: '#fff' },
    markers[3],
  ])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  dissolveCompoundClip(wrapper.id, still)
  // Looked up by id, since joining may change the order. Each divided marker must come back as one
  // marker with its triggers together again, not as two halves.
  const byId = new Map(MarkersStore.getState().markers.map((marker) => [marker.id, marker]))
  expect([...byId.keys()].sort()).toEqual(['over', 'own', 'plain', 'shared'])
  expect(['own', 'shared', 'over'].map((id) => byId.get(id))).toEqual(markers.slice(0, 3))
})

it('gives clips back under their ids unless another clip still plays them', () => {
  createCompoundClip('Scene', ['a', 'b'])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  // A second clip now plays the same composition, unlinked so that it does not count as part of
  // the first pair.
  ItemsStore.getState()._addItem({ ...wrapper, id: 'again', from: 200, linkedGroupId: undefined })
  dissolveCompoundClip(wrapper.id, still)
  const copied = ItemsStore.getState().items.map((item) => item.id)
  // While "again" still plays the composition, its clips keep their ids, so the ones laid on the
  // timeline have to be copies.
  expect(copied.some((id) => id === 'a' || id === 'b')).toBe(false)
  dissolveCompoundClip('again', still)
  const ids = ItemsStore.getState().items.map((item) => item.id)
  expect(ids).toEqual(expect.arrayContaining(['a', 'b', 'sound']))
  // With the last player gone the ids return to the timeline, and the stored composition holds
  // copies from then on. One id in both places would make two clips answer to it.
  const stored = CompositionsStore.getState().compositions[0]!
  expect(stored.items.some((item) => ids.includes(item.id))).toBe(false)
})

it('keeps what the controls of a clip set, and turns the layers of a reversed one round', () => {
  const text = makeClip('name', 'V1', 0, 20, { type: 'text', text: 'Anna' } as object)
  const robot = makeClip('robot', 'V2', 0, 50, { type: 'model' } as object)
  fillTimeline({ items: [text, makeClip('shot', 'V1', 20, 60), robot] })
  const id = String(createCompoundClip('Card', ['name', 'shot', 'robot']))
  const control = { id: 'c', name: 'Name', targetItemId: 'name', property: 'text', kind: 'text' as const }
  // The control writes to the text of "name"; its default matches the text, so "Ben" can come only
  // from the override on the wrapper.
  CompositionsStore.getState().updateComposition(id, {
    compositionControls: { version: 1, controls: [{ ...control, defaultValue: 'Anna' }] },
  })
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  const changes = { compositionControlOverrides: { c: 'Ben' }, isReversed: true }
  ItemsStore.getState()._updateItems([[wrapper.id, changes as object]])
  dissolveCompoundClip(wrapper.id, still)
  const { itemById } = ItemsStore.getState()
  // Reversed, a layer starts where its end was, counted from the end of the 60 frames: "name"
  // ended at 20 and starts at 40, "shot" ended at 60 and starts at 0, "robot" ended at 50 and
  // starts at 10.
  expect(['name', 'shot', 'robot'].map((itemId) => itemById.get(itemId))).toMatchObject([
    { text: 'Ben', from: 40 },
    { from: 0, isReversed: true },
    { from: 10, isReversed: true },
  ])
})

it('lays back only what a trimmed and faster clip showed, with keys in step', () => {
  createCompoundClip('Scene', ['a', 'b'])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  // Shows composition frames 10 to 50 at double speed, so 40 frames fill 20 on the timeline, from
  // 20 to 40.
  ItemsStore.getState()._updateItems([
    [wrapper.id, { sourceStart: 10, sourceEnd: 50, speed: 2, durationInFrames: 20 }],
  ])
  dissolveCompoundClip(wrapper.id, still)
  // Of "a" the frames 10 to 40 are left, which take 15 frames at double speed: 20 to 35. "b" would
  // run on to 55 but is cut where the wrapper ended, at 40.
  expect(spansOnTrack('V1').slice(1)).toEqual([
    [20, 35],
    [35, 40],
  ])
  const first = ItemsStore.getState().items.find((item) => item.from === 20 && item.type === 'video')!
  expect(first).toMatchObject({ sourceStart: 30, speed: 2 })
  const keys = KeyframesStore.getState().getKeyframesForItem(first.id)?.properties[0]?.keyframes
  // The keys lay at 0 and 30. Ten frames of the clip are trimmed off, which gives -10 and 20, and
  // double speed halves them to -5 and 10. The key before the start stays, as the value at frame 0
  // is worked out from it.
  expect(keys?.map((key) => key.frame)).toEqual([-5, 10])
})

it('lays layers back behind one another that a faster clip passes over or that others hang on', () => {
  fillTimeline({
    items: [
      makeClip('anchor', 'V1', 0, 10),
      makeClip('parent', 'V1', 10, 21),
      makeClip('flash', 'V1', 25, 26),
      makeClip('shot', 'V1', 26, 60),
    ],
  })
  createCompoundClip('Scene', ['anchor', 'parent', 'flash', 'shot'])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  // The clip shows composition frames 22 to 60 at double speed. "anchor" and "parent" end before
  // 22, and "flash" lasts a single frame, which rounds to no length: both its ends fall on
  // timeline frame 2.
  ItemsStore.getState()._updateItems([
    [wrapper.id, { sourceStart: 22, sourceEnd: 60, speed: 2, durationInFrames: 19 }],
  ])
  dissolveCompoundClip(wrapper.id, { ...still, layersNeededBy: () => ['anchor', 'parent'] })
  // "shot" fills 2 to 19. The two needed layers did not show, so they queue up behind the clip's
  // end at 19: "anchor" with 5 frames, then "parent" with 11 / 2 rounded to 6. They shared a track
  // inside and must not overlap outside.
  expect(spansOnTrack('V1')).toEqual([
    [2, 19],
    [19, 24],
    [24, 30],
  ])
})

it('leaves clips in between where they are', () => {
  // "a" lies between the two chosen clips and is not chosen. The wrapper spans 0 to 100 and would
  // collide with it on V1, so it gets a track directly above.
  createCompoundClip(undefined, ['before', 'b'])
  expect(spansOnTrack('V1')).toEqual([[20, 60]])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')
  expect(wrapper).toMatchObject({ from: 0, durationInFrames: 100 })
  expect(
    ItemsStore.getState()
      .tracks.slice(0, 2)
      .map((track) => track.id),
  ).toEqual([wrapper?.trackId, 'V1'])
})

it('refuses locked clips, none, and those that hold the open composition', () => {
  const id = createCompoundClip(undefined, ['b']) as string
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  // With the composition open, a clip that plays it is put on the timeline; wrapping that clip
  // would let the composition hold itself.
  CompositionNavigationStore.getState().enterComposition(id)
  ItemsStore.getState()._addItem({ ...wrapper, id: 'loop', from: 200 })
  expect(createCompoundClip(undefined, ['loop'])).toBe(false)
  fillTimeline({ items: [makeClip('a', 'V1', 0, 20)], tracks: { V1: { locked: true } } })
  // An empty list falls back on the selection, which here leads to a refusal as well.
  expect([createCompoundClip(undefined, ['a']), createCompoundClip(undefined, [])]).toEqual([false, false])
})

it('keeps a picture silent without its linked sound, and leads a voice to the inner tracks', () => {
  const linked = { linkedGroupId: 'pair' }
  const audioDucking = { duckOthersDb: -12, targetTrackIds: ['A2'] }
  fillTimeline({
    items: [
      makeClip('picture', 'V1', 0, 50, linked),
      makeClip('sound', 'A1', 0, 50, linked),
      makeClip('voice', 'A3', 0, 50, { audioDucking }),
      makeClip('music', 'A2', 0, 50),
    ],
  })
  // With linked selection off, "sound" stays outside. The picture must then be muted, or its
  // embedded sound would be heard along with the linked clip.
  useTimelineStore.getState().setLinkedSelectionEnabled(false)
  const id = createCompoundClip('Inner', ['picture', 'voice', 'music'])
  const { items } = CompositionsStore.getState().getComposition(String(id))!
  // Looks clips up by label, which stays the same whether a clip comes back under its own id or as
  // a copy.
  const inner = (label: string) => items.find((item) => item.label === label)!
  expect(inner('picture').embeddedAudioMuted).toBe(true)
  // Ducking names tracks by id, so the target has to follow "music" to its new track, here going
  // in and below coming out.
  expect(inner('voice').audioDucking!.targetTrackIds).toEqual([inner('music').trackId])

  dissolveCompoundClip(ItemsStore.getState().items.find((item) => item.type === 'composition')!.id, still)
  const outer = (label: string) => ItemsStore.getState().items.find((item) => item.label === label)!
  expect(outer('voice').audioDucking!.targetTrackIds).toEqual([outer('music').trackId])
})

it('keeps a sound on the landing of its layer, inside and back outside', () => {
  const alignedTo = { itemId: 'b', event: 'land', offsetFrames: 4, frame: 74 } as const
  ItemsStore.getState()._addItem(makeClip('hit', 'A1', 70, 90, { alignedTo }))
  // The span starts at 60, where "b" begins, so the landing at 74 becomes 14.
  const inner = compositionOf(createCompoundClip(undefined, ['b', 'hit']))!
  expect(inner.items.find(({ id }) => id === 'hit')!.alignedTo).toEqual({ ...alignedTo, frame: 14 })
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  ItemsStore.getState()._updateItem(wrapper.id, { from: 100, durationInFrames: 20, speed: 2 })
  dissolveCompoundClip(wrapper.id, still)
  const outer = (label: string) => ItemsStore.getState().items.find((item) => item.label === label)!
  // The landing at inner frame 14 takes 7 frames at double speed, from 100 on: 107. The offset of
  // 4 frames halves to 2 in the same way.
  expect(outer('hit').alignedTo).toEqual({ ...alignedTo, itemId: outer('b').id, frame: 107, offsetFrames: 2 })
  // Wrapped without "b", the sound has no layer to land with, so the tie is dropped and not left
  // pointing outside the composition.
  const alone = compositionOf(createCompoundClip(undefined, [outer('hit').id]))!
  expect(alone.items[0]).not.toHaveProperty('alignedTo')
})
