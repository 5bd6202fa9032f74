/*
 * Checks both ways of placing speech against a real timeline state. Before each case the fixture
 * sets 20 frames a second, a text clip on V1 from frame 20 and a song on A1 that ends at frame 50;
 * the cases then read the result back from the stores.
 */
import { beforeEach, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { insertSpeechOnNewTrack, insertSpeechUnderClip } from './place-speech'

const MEDIA = { id: 'speech', fileName: 'Hello.wav', duration: 1.5 }
const sound = (id = SelectionStore.getState().selectedItemIds[0]!) => ItemsStore.getState().itemById.get(id)

beforeEach(() =>
  fillTimeline({
    items: [makeClip('title', 'V1', 20, 80, { type: 'text', text: 'Hello' }), makeClip('song', 'A1', 0, 50)],
    fps: 20,
  }),
)

// The rows cover rounding, the lower bound and a frame that is no number.
it.each([
  [12.4, 12],
  [-3, 0],
  [Number.NaN, 0],
])('starts a new track below all others, for frame %d at %d', (frame, from) => {
  expect(insertSpeechOnNewTrack(MEDIA, 'blob:speech', frame)).toBe(true)
  const clip = sound()!
  expect(clip).toMatchObject({
    type: 'audio',
    from,
    durationInFrames: 30,
    label: 'Hello.wav',
    mediaId: 'speech',
    src: 'blob:speech',
    sourceStart: 0,
    sourceEnd: 30,
    sourceDuration: 30,
    sourceFps: 20,
  })
  const { tracks } = ItemsStore.getState()
  // Orders 0 and 1 are taken by V1 and A1, so one above the highest gives 2.
  expect(tracks.find(({ id }) => id === clip.trackId)).toMatchObject({ kind: 'audio', order: 2 })
})

it('goes where the track under the clip is free, linked with it', () => {
  const { inserted, audioItemId } = insertSpeechUnderClip(MEDIA, 'blob:speech', 'title')
  expect(inserted).toBe(true)
  // The title starts at 20, where the song still plays, so the speech moves on to frame 50.
  expect(sound(audioItemId)).toMatchObject({ trackId: 'A1', from: 50 })
  expect(sound(audioItemId)!.linkedGroupId).toBe(sound('title')!.linkedGroupId)
})

it.each([
  ['the clip is gone', 'other', {}],
  ['no track takes sound', 'title', { A1: { locked: true } }],
])('changes nothing when %s', (_, clipId, tracks) => {
  const { items } = ItemsStore.getState()
  fillTimeline({ items: [...items], tracks })
  const before = ItemsStore.getState().items
  expect(insertSpeechUnderClip(MEDIA, 'blob:speech', clipId)).toEqual({ inserted: false })
  // Comparing by identity shows that the items were not even replaced by an equal list.
  expect(ItemsStore.getState().items).toBe(before)
})
