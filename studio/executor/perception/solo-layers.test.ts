/*
 * Checks how layers are found, isolated, removed and measured, on one shared timeline and without
 * rendering. The timeline is built to be awkward: the parents of its root layers form a loop, and
 * a compound clip is both moved and trimmed, so local and timeline frames differ. Tests that need
 * another layer build a new view from the shared items, since the shared one must stay as it is.
 */
import { describe, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { makeComposition, makeLayer, makeView } from '../review-fixture'
import {
  checkSoloFrame,
  drawnBounds,
  findSoloLayers,
  soloCopy,
  soloCopyAlongPath,
  withoutTextLayers,
} from './solo-layers'

function childOf(parentItemId: string): Partial<TimelineItem> {
  return { transformParent: { parentItemId } } as Partial<TimelineItem>
}

const inner = makeComposition('card', [
  makeLayer('word', 'text', { text: 'Hi', trackId: 'I1', from: 5, durationInFrames: 50 }),
  makeLayer('line', 'shape', { trackId: 'I2' }),
])
/**
 * Title follows rig, rig follows badge and badge follows title, so a walk up the parents that does
 * not remember where it was would never end.
 */
const timeline = makeView(
  [
    makeLayer('title', 'text', { text: 'Title', ...childOf('rig') }),
    makeLayer('badge', 'shape', { trackId: 'V2', ...childOf('title') }),
    makeLayer('rig', 'controller', { trackId: 'V3', controllerKind: 'null', ...childOf('badge') }),
    makeLayer('nest', 'composition', {
      trackId: 'V4',
      compositionId: 'card',
      from: 20,
      durationInFrames: 30,
      sourceStart: 10,
    }),
  ],
  { compositionById: new Map([['card', inner]]) },
)

describe('findSoloLayers', () => {
  it('brings all that hangs on a controller, also when the parents lead back', () => {
    // Badge hangs on rig only through title. Rig reaches itself by the loop too, yet is listed
    // once.
    expect(findSoloLayers(timeline, ['rig'])).toMatchObject({ path: [], ids: ['rig', 'title', 'badge'] })
    // Title is no controller, so badge, which follows it, is not brought along.
    expect(findSoloLayers(timeline, ['title'])).toMatchObject({ ids: ['title'], showing: [[0, 60]] })
  })

  it('finds layers in a compound clip, in the frames of the timeline', () => {
    // The clip starts at 20 and skips 10 frames of its source, so local frames move by 10: word
    // goes from 5 to 15. Its local end of 55 would be 65, but the clip ends at 50.
    expect(findSoloLayers(timeline, ['word', 'line'])).toEqual({
      path: ['nest'],
      ids: ['word', 'line'],
      scope: 'card',
      showing: [
        [15, 50],
        [10, 50],
      ],
    })
  })

  it.each([
    [['nope', 'title', 'none'], 'No layer nope, none on this timeline or inside its precomps.'],
    [
      ['title', 'word'],
      'word is inside “card” (precomp layer nest) and title is on the timeline: render the layers of one place at a time, or render precomp layer nest whole.',
    ],
  ])('refuses %j', (ids, refused) => {
    // Matched loosely because the refusal for unknown ids also carries them as a list. Title
    // exists, so the first message leaves it out.
    expect(findSoloLayers(timeline, ids)).toMatchObject({ refused })
  })
})

it('refuses a frame at which none of the layers shows', () => {
  const scope = findSoloLayers(timeline, ['word'])
  if ('refused' in scope) throw new Error(scope.refused)
  // The end is exclusive: 49 is the last frame that shows, and the message names it so.
  expect(checkSoloFrame(scope, 49)).toBeNull()
  expect(checkSoloFrame(scope, 50)).toBe('word does not show at frame 50: choose a frame in 15–49.')
})

it('draws chosen layers alone, the ones that they follow and their matte only evaluated', () => {
  const matted = makeLayer('photo', 'shape', {
    trackId: 'V5',
    trackMatte: { itemId: 'title', mode: 'alpha' },
  })
  const view = makeView([...timeline.items, matted])
  const solo = soloCopy(view, ['photo'], 0)
  const drawnTracks = solo.tracks.filter((track) => track.solo).map((track) => track.id)
  const drawn = solo.items.filter((item) => drawnTracks.includes(item.trackId))
  // Only photo sits on a soloed track.
  expect(drawn.map((item) => item.id)).toEqual(['photo'])
  // Title is kept as the matte, rig and badge because title depends on them; nest has no part in
  // it and goes.
  expect(solo.items.map((item) => item.id)).toEqual(['title', 'badge', 'rig', 'photo'])
})

it('opens the way to layers inside compound clips', () => {
  const solo = soloCopyAlongPath(timeline, ['nest'], ['line'], 30)
  expect(solo.items.map((item) => item.id)).toEqual(['nest'])
  expect(solo.compositionById.get('card')?.items.map((item) => item.id)).toEqual(['line'])
  // The shared composition still has both layers, so the copy did not write into the original.
  expect(timeline.compositionById.get('card')?.items).toHaveLength(2)
})

it('takes the words away everywhere but keeps those that cut out a picture', () => {
  const photo = makeLayer('photo', 'shape', { trackMatte: { itemId: 'title', mode: 'alpha' } })
  const bare = withoutTextLayers({ ...timeline, items: [...timeline.items, photo] })
  // Title is a text but cuts out photo, so it stays; word inside the card is no matte and goes.
  expect(bare.items.map((item) => item.id)).toEqual(['title', 'badge', 'rig', 'nest', 'photo'])
  expect(bare.compositionById.get('card')?.items.map((item) => item.id)).toEqual(['line'])
})

it('measures what is drawn', () => {
  const data = new Uint8ClampedArray(4 * 3 * 4)
  const picture = { data, width: 4, height: 3 } as ImageData
  expect(drawnBounds(picture)).toBeNull()
  // Four bytes a pixel, alpha last: this is x 2, y 1, with the faintest alpha there is. The next
  // one is x 1, y 2, so the bounds span columns 1 to 2 and rows 1 to 2.
  data[(1 * 4 + 2) * 4 + 3] = 1
  data[(2 * 4 + 1) * 4 + 3] = 255
  expect(drawnBounds(picture)).toEqual({ left: 1, top: 1, width: 2, height: 2 })
})
