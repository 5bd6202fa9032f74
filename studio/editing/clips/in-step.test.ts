/*
 * Checks that an edit to one clip keeps the rest of a small film in step: names, linked sound,
 * markers, keys and subtitles. fillFilm puts the same clips into the shared stores before each
 * test; a test then runs an edit command and reads the stores back, often through spansOf. Tests
 * that need other clips or track settings fill the timeline again first. The expected frames are
 * worked out from the spans in fillFilm, so moving a clip there changes expectations throughout.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { removeProjectItems } from '@/document/compositions/compositions'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { addMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { LayerBehaviour, TimelineItem, Track } from '@/document/records'
import { watchTracks } from '../cut-notice'
import { addKeyframes } from '../keys/keyframe-commands'
import { rateStretchItem } from './clip-modes'
import { applyPreparedSourceEdit } from './prepared-edits'
import { preparePush } from './push'
import { closeGap, rippleDeleteItems, rippleTrackIds } from './ripple'
import { rippleTrimItem } from './trim'

const title = { type: 'text', text: 'Name' } as const
const anna = { linkedGroupId: 'anna' }
const ben = { linkedGroupId: 'ben' }

/** Ben is heard ten frames before he is seen, and his last words lie on a track of their own. */
function fillFilm(lastSound: Partial<Track> = {}): void {
  // The fourth argument of makeClip is the end frame, not a length: Ben's picture lasts from 100
  // to 200, his sound from 90 to 200. The logo and the music both cover 0 to 400, so tests can
  // tell a layer that changes length from a sound that stays whole.
  fillTimeline({
    items: [
      makeClip('logo', 'V3', 0, 400, { type: 'shape', mediaId: undefined }),
      makeClip('name of Anna', 'V2', 10, 50, title),
      makeClip('name of Ben', 'V2', 110, 150, title),
      makeClip('Anna', 'V1', 0, 100, anna),
      makeClip('Ben', 'V1', 100, 200, ben),
      makeClip('Cleo', 'V1', 220, 320, { linkedGroupId: 'cleo' }),
      makeClip('sound of Anna', 'A1', 0, 90, anna),
      makeClip('sound of Ben', 'A1', 90, 200, ben),
      makeClip('sound of Cleo', 'A3', 220, 320, { linkedGroupId: 'cleo' }),
      makeClip('music', 'A2', 0, 400, { mediaId: 'song' }),
    ],
    tracks: { A3: { name: 'Voice', ...lastSound } },
  })
  // Lies 20 frames into Ben's shot, so it has to move by as much as he does.
  addMarker(120, undefined, 'Ben speaks')
}

const spansOf = (...ids: string[]) =>
  ids.map((id) => {
    // A clip that is gone gives NaN for both ends, which matches no expected span, so a lost clip
    // fails the test instead of passing for one at frame 0.
    const { from = Number.NaN, durationInFrames = 0 } = ItemsStore.getState().itemById.get(id) ?? {}
    return [from, from + durationInFrames]
  })

/**
 * Puts 45 frames into V1 and opens the same time on the tracks that ripple with it. At 100 it
 * falls on the cut between Anna and Ben; at 250 it splits Cleo.
 */
function insertAt(atFrame: number) {
  const { tracks } = ItemsStore.getState()
  return applyPreparedSourceEdit({
    mode: 'insert',
    items: [makeClip('new', 'V1', atFrame, atFrame + 45)],
    tracks,
    atFrame,
    durationFrames: 45,
    rippleTrackIds: rippleTrackIds(['V1']),
  })
}

/**
 * Commits only what the clamp leaves of the wish, and hands back the preparation, so that a
 * refusal can be compared like the outcome of the other edits.
 */
function push(id: string, frames: number) {
  const prepared = preparePush(id)
  if (prepared.ok) prepared.commit(prepared.clamp(frames))
  return prepared
}

beforeEach(() => fillFilm())

// Staying in step must not depend on whether a click selects linked clips together, so these edits
// run under both settings.
describe.each([true, false])('with linked selection %s', (isLinked) => {
  // Runs after the outer hook, so the setting is made on the film that was just filled.
  beforeEach(() => useTimelineStore.getState().setLinkedSelectionEnabled(isLinked))

  // The last column is how much later Anna ends. Trimming 5 frames off her start gives -5, as she
  // keeps her place at 0 and ends at 95; at half speed her 100 frames last 200, which gives 100.
  it.each([
    ['a ripple trim of the end', () => rippleTrimItem('Anna', 'end', -30), -30],
    ['a ripple trim of the start', () => rippleTrimItem('Anna', 'start', 5), -5],
    ['half the speed', () => rateStretchItem('Anna', 0, 200, 0.5), 100],
  ])('%s takes names, sound and markers along and leaves the music whole', (_, edit, frames) => {
    const before = captureEditorSnapshot()
    expect(edit()).toEqual({ ok: true })
    expect(spansOf('Ben', 'name of Ben', 'sound of Cleo', 'logo', 'music')).toEqual([
      [100 + frames, 200 + frames],
      [110 + frames, 150 + frames],
      [220 + frames, 320 + frames],
      [0, 400 + frames],
      [0, 400],
    ])
    // Ben's sound goes with his picture and keeps its lead of ten frames: after the trim by 30 he
    // is seen at 70 and heard at 60.
    expect(spansOf('sound of Ben')[0]![0]).toBe(90 + frames)
    expect(MarkersStore.getState().markers).toMatchObject([{ frame: 120 + frames }])
    stepEditorHistory('undo')
    // A single undo has to bring back everything that moved, so the edit and all that follows it
    // must form one step in the history.
    expect(captureEditorSnapshot()).toEqual(before)
  })

  it.each([
    ['an insertion', () => insertAt(100)],
    ['an insertion into a shot', () => insertAt(250)],
    ['a deletion', () => rippleDeleteItems(['name of Anna'])],
    ['a closed gap', () => closeGap('V1', 210)],
    ['a ripple trim', () => rippleTrimItem('Anna', 'end', -30)],
    ['a push', () => push('Cleo', -10)],
    ['another speed', () => rateStretchItem('Anna', 0, 50, 2)],
  ])('%s is refused where it would leave locked sound behind', (_, edit) => {
    // Only Cleo's sound lies on the locked track. Each edit would move Cleo or split her, and so
    // part her from it. The selection setting is made again for the newly filled film.
    fillFilm({ locked: true })
    useTimelineStore.getState().setLinkedSelectionEnabled(isLinked)
    expect(edit()).toEqual({ ok: false, reason: 'locked', track: 'Voice' })
    // The one step stems from filling the film; a refused edit adds none.
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  })

  it('takes linked sound along that lies on a track out of sync lock', () => {
    fillFilm({ syncLock: false })
    useTimelineStore.getState().setLinkedSelectionEnabled(isLinked)
    // Cuts Cleo 30 frames in. Her second half begins at 250 + 45 = 295 and still shows its source
    // from 250; her sound must be split and moved alike, although its track doesn't ripple by
    // itself.
    insertAt(250)
    const starts = (trackId: string) =>
      ItemsStore.getState()
        .itemsByTrackId.get(trackId)!
        .map(({ from, sourceStart }) => [from, sourceStart])
    expect(starts('A3')).toEqual([
      [220, 220],
      [295, 250],
    ])
    expect(starts('V1').at(-1)).toEqual([295, 250])
  })
})

// Places map a frame to the value of the key there, and the value is the key's index in the list
// below. When Anna ends at 70, the keys at 80 and 95 both land on 70, where the later one counts,
// so value 2 is missing; those at 130 and 250 move to 100 and 220. The logo begins with Anna, so
// its keys over her keep their pace even when she is slowed.
it.each([
  ['Anna is shorter', () => rippleTrimItem('Anna', 'end', -30), { 0: 0, 15: 1, 70: 3, 100: 4, 220: 5 }],
  ['Anna begins later', () => rippleTrimItem('Anna', 'start', 20), { 0: 0, 15: 1, 80: 3, 110: 4, 230: 5 }],
  [
    'Anna is slower',
    () => rateStretchItem('Anna', 0, 200, 0.5),
    { 0: 0, 15: 1, 80: 2, 95: 3, 230: 4, 350: 5 },
  ],
  [
    'Ben begins later',
    () => rippleTrimItem('Ben', 'start', 5),
    { 0: 0, 15: 1, 80: 2, 95: 3, 125: 4, 245: 5 },
  ],
  ['Cleo comes closer', () => push('Cleo', -10), { 0: 0, 15: 1, 80: 2, 95: 3, 130: 4, 240: 5 }],
])('the keys of a logo stay with the film behind when %s', (_, edit, places) => {
  ItemsStore.getState()._updateItem('logo', { ownership: { madeByAgent: { callId: 'call' } } })
  HistoryStore.getState().group({ type: 'AGENT_EDIT' }, () =>
    addKeyframes(
      [0, 15, 80, 95, 130, 250].map((frame, value) => ({
        ...{ itemId: 'logo', property: 'rotation' },
        ...{ frame, value },
      })),
    ),
  )
  edit()
  const [rotation] = KeyframesStore.getState().getKeyframesForItem('logo')!.properties
  expect(Object.fromEntries(rotation!.keyframes.map(({ frame, value }) => [frame, value]))).toEqual(places)
  // Keys that merely move along with the film must not count as changed by hand.
  expect(ItemsStore.getState().itemById.get('logo')?.ownership?.manual).toBeUndefined()
})

// Words and swing both begin at 130, 30 frames into Ben. He moves from 100 to 70, so they must
// begin at 100 to meet the same moment of his shot.
it('leaves new words and a swing within a layer over the shot that they were made for', () => {
  const swing = { id: 'swing', type: 'oscillate', targetProperty: 'x', enabled: true, start: 130, end: 180 }
  const lastWords = { id: 'ben', frame: 130, text: 'Ben' }
  const ownership = { madeByAgent: { callId: 'call' } }
  ItemsStore.getState()._updateItem('logo', { ...title, textChanges: [lastWords], ownership } as ItemPatch)
  KeyframesStore.getState().setItemKeyframes({
    itemId: 'logo',
    properties: [],
    behaviours: [swing as LayerBehaviour],
  })
  rippleTrimItem('Anna', 'end', -30)
  expect(ItemsStore.getState().itemById.get('logo')).toMatchObject({
    textChanges: [{ frame: 100 }],
  })
  expect(ItemsStore.getState().itemById.get('logo')?.ownership?.manual).toBeUndefined()
  expect(KeyframesStore.getState().getKeyframesForItem('logo')).toMatchObject({
    behaviours: [{ start: 100, end: 150 }],
  })
})

// The name covers 295 to 335, while Cleo ends at 320 and Dan begins at 340. Its middle, frame 315,
// still lies over Cleo, so she carries the film and Dan stays.
it.each([
  ['pushed', () => push('name of Cleo', 10), [305, 345]],
  ['trimmed', () => rippleTrimItem('name of Cleo', 'end', -10), [295, 325]],
])('leaves the film alone when a name that reaches into a gap is %s', (_, edit, span) => {
  const cleo = makeClip('name of Cleo', 'V2', 295, 335, title)
  const last = makeClip('Dan', 'V1', 340, 400)
  fillTimeline({ items: [...ItemsStore.getState().items, cleo, last] })
  edit()
  expect(spansOf('name of Cleo', 'Dan')).toEqual([span, [340, 400]])
})

it('tells of silence between ambience that met, not between interviews that a shot was put between', () => {
  fillTimeline({
    items: [
      makeClip('Anna', 'V1', 0, 100, anna),
      makeClip('Ben', 'V1', 100, 200, ben),
      makeClip('sound of Anna', 'A1', 0, 100, anna),
      makeClip('sound of Ben', 'A1', 100, 200, ben),
      makeClip('street', 'A2', 0, 150),
      makeClip('office', 'A2', 150, 400),
    ],
  })
  // Has to be called before the edit; the function it returns is called afterwards and names the
  // tracks that were cut.
  const findCutTracks = watchTracks([], ['V1'])
  rateStretchItem('Anna', 0, 200, 0.5)
  // The street runs on across Anna's old end and stays whole up to 150, while the office moves
  // from 150 to 250. That leaves 100 frames of silence where the two had met.
  expect(findCutTracks()).toEqual(['A2'])
  expect(spansOf('street', 'office')).toEqual([
    [0, 150],
    [250, 500],
  ])
  stepEditorHistory('undo')
  removeProjectItems(['street', 'office'])
  const findTracksCutByShot = watchTracks([], ['V1'])
  insertAt(100)
  expect(spansOf('sound of Ben')).toEqual([[145, 245]])
  expect(findTracksCutByShot()).toEqual([])
})

// Ben's picture sets the time to close: 100 frames, not the 110 of his sound. Cleo therefore moves
// from 220 to 120.
it('closes all the time of a deleted shot whose sound, as the next one, begins earlier', () => {
  rippleDeleteItems(['Ben'])
  expect(spansOf('Cleo', 'sound of Cleo', 'logo')).toEqual([
    [120, 220],
    [120, 220],
    [0, 100],
  ])
})

// The name lies wholly over Anna, who carries the film, so only its own end moves.
it('trims a name over a shot without moving the film', () => {
  rippleTrimItem('name of Anna', 'end', -10)
  expect(spansOf('name of Anna', 'name of Ben', 'Ben')).toEqual([
    [10, 40],
    [110, 150],
    [100, 200],
  ])
})

it('moves what lies behind a gap on all tracks, as far as there is room', () => {
  // The gap before Cleo is 20 frames long, so the clamp turns -50 into -20. The logo has no source
  // to run out of and gets shorter by the same 20.
  push('Cleo', -50)
  expect(spansOf('Cleo', 'sound of Cleo', 'logo', 'Ben')).toEqual([
    [200, 300],
    [200, 300],
    [0, 380],
    [100, 200],
  ])
})

// At 30 frames a second the lines begin at frames 30, 75 and 120. With Anna ending at 70, the
// first stays, the second lies in what was cut and goes to 70, and the third moves by 30 frames to
// 90, which is 3 seconds.
it('keeps the lines of subtitles over the whole film with those who say them', () => {
  const line = (id: string, startSeconds: number) => ({
    id,
    text: id,
    startSeconds,
    endSeconds: startSeconds + 1,
  })
  const subtitles = {
    id: 'subtitles',
    type: 'subtitle',
    trackId: 'V4',
    from: 0,
    durationInFrames: 400,
    label: 'subtitles',
    source: { type: 'subtitle-import' },
    cues: [line('Anna', 1), line('gone', 2.5), line('Ben', 4)],
  } as unknown as TimelineItem
  fillTimeline({ items: [...ItemsStore.getState().items, subtitles] })
  rippleTrimItem('Anna', 'end', -30)
  expect(ItemsStore.getState().itemById.get('subtitles')).toMatchObject({
    durationInFrames: 370,
    cues: [
      { startSeconds: 1 },
      { startSeconds: expect.closeTo(70 / 30) },
      { startSeconds: expect.closeTo(3) },
    ],
  })
})
