/*
 * Runs the motion-track and caption-follow tools against a real timeline and replaced trackers, so
 * receipts, stored tracks and follow keys are checked without any picture being read. Before each
 * test the timeline is filled afresh with a film clip, a title and a subtitle that belongs to the
 * film. A call goes through a fresh run, while the stores keep what earlier calls of the same test
 * changed. That is why a test can track, list and remove in turn.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { resyncTrackFollowers } from '@/animation/follow/track-follow'
import { registerEditFollowUp } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { MotionTrack } from '@/document/records'
import { openEditor, startRun } from '../core/editor-fixture'
import { executorPorts } from '../core/ports'

/**
 * The clip fills 1920 by 1080 and its source has the same size, so one source pixel is one canvas
 * pixel and the expected offsets can be read straight from the samples.
 */
const transform = { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 }

/** Found on the first 40 frames of the clip's 100, going right. */
const trackMotion = vi.fn<typeof executorPorts.trackMotion>(async ({ kind }) => ({
  id: `${kind}-track`,
  label: 'Ball',
  kind,
  samples: Array.from({ length: 40 }, (_, frame) => ({
    frame,
    x: 960 + 2 * frame,
    y: 540,
    width: 80,
    height: 80,
  })),
}))

// The follow-up is registered under its name once for the whole file, as it belongs to the history
// module and not to a single test.
registerEditFollowUp('track-followers', resyncTrackFollowers)

beforeEach(() => {
  openEditor()
  const source = { sourceWidth: 1920, sourceHeight: 1080, transform }
  // The subtitle names the film as its source clip, and that link is what makes the film its
  // speaker. The title has no such link and follows only when told to.
  fillTimeline({
    items: [
      makeClip('film', 'V1', 0, 100, source),
      makeClip('title', 'V2', 0, 100, {
        type: 'text',
        text: 'Here',
        transform: { ...transform, width: 200 },
      } as never),
      makeClip('voice', 'V3', 0, 100, { type: 'subtitle', source: { clipId: 'film' }, transform } as never),
    ],
  })
  // Clears the recorded calls but keeps the implementation, so `lastCall` belongs to the running
  // test.
  trackMotion.mockClear()
  // The handlers read the trackers from this shared object at the time of the call, so assigning
  // here is enough. Finding no faces is what the blur refusal below relies on.
  Object.assign(executorPorts, { trackMotion, trackEveryFace: async () => [] })
})

const edit = (...operations: object[]) => startRun().call('edit_motion_tracks', { operations })
const point = { type: 'point', itemId: 'film', at: { x: 960, y: 540 } }
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

it('tracks a point and lets a title follow it, as one step', async () => {
  const receipt = await edit(point, {
    type: 'apply',
    itemId: 'title',
    clipId: 'film',
    offset: { x: 0, y: -100 },
  })
  // The clip runs to frame 100 and the samples end at 39. As 39 is before the last frame, 99, the
  // receipt names 40 as the first lost frame.
  expect(receipt.summary).toBe(
    'Tracked point point-track on “film”, frames 0–39 (lost at frame 40). “title” now follow their tracks.',
  )
  expect(trackMotion.mock.lastCall![0]).toMatchObject({
    kind: 'point',
    region: { kind: 'point', x: 960, y: 540 },
  })
  const lanes = KeyframesStore.getState().getKeyframesForItem('title')!.vectorProperties!
  const [{ keyframes }] = lanes as [(typeof lanes)[0]]
  // The point starts at the picture's centre, which is position 0, and moves 2 px a frame: 2 × 39
  // = 78 at the last sample. The y of −100 is the offset alone, as the point never leaves y 540.
  expect(keyframes.at(-1)!.value).toEqual({ x: expect.closeTo(78), y: -100 })

  const { data } = await startRun().call('list_motion_tracks', {})
  expect(data).toMatchObject({
    tracks: [{ trackId: 'point-track', sourceFrames: [0, 39], timelineFrames: [0, 39] }],
    follows: [{ itemId: 'title', channels: ['position'] }],
  })

  // With both ids given the track id decides: the track goes, and the title keeps its keys instead
  // of losing them as it would when only its follow ends.
  await edit({ type: 'remove', trackId: 'point-track', itemId: 'title' })
  expect(item('film').motionTracks).toBeUndefined()
  expect(KeyframesStore.getState().getKeyframesForItem('title')).toBeDefined()
})

it('lists a track without samples', async () => {
  const track: MotionTrack = { id: 'empty', label: 'Nothing', kind: 'point', samples: [] }
  ItemsStore.getState()._updateItem('film', { motionTracks: [track] })
  const { data } = await startRun().call('list_motion_tracks', { itemIds: ['film'] })
  // An empty track still has to be listed: its source range falls back to zeros, and null says
  // that it covers no frame of the timeline.
  expect(data).toMatchObject({ tracks: [{ sourceFrames: [0, 0], timelineFrames: null }] })
})

it('stays with the speaker until it is told to stop', async () => {
  const captions = (args: object) => startRun().call('follow_captions', { itemIds: ['voice'], ...args })
  expect((await captions({ stop: true })).summary).toBe('voice follow no speaker.')
  expect((await captions({})).summary).toContain('has no face track')
  // With no face finder here, the speaker's face must be tracked from a box before the captions
  // can follow it.
  await edit({ type: 'face', itemId: 'film', box: { left: 900, top: 500, width: 80, height: 80 } })
  expect(await captions({ place: 'above' })).toMatchObject({ status: 'success' })
  // The call gives no smoothing, so the 3 is the default.
  expect(item('voice').trackFollow).toMatchObject({ trackId: 'face-track', place: 'above', smoothing: 3 })
  expect(await captions({ stop: true })).toMatchObject({ status: 'success' })
  expect(item('voice').trackFollow).toBeUndefined()
})

describe('refusals', () => {
  // The first five are refused by the checks, before a tracker runs. The blur passes them and is
  // refused only after the face search comes back empty.
  it.each<[string, object, string]>([
    [
      'an object that nothing tells',
      { type: 'object', itemId: 'film' },
      'Give --box, or cut the object out first',
    ],
    ['a face off the Mac', { type: 'face', itemId: 'film' }, 'finding a face with none needs the Mac app'],
    ['tracking in a title', { ...point, itemId: 'title' }, 'Only a video clip can be tracked.'],
    [
      'a follow of a clip without tracks',
      { type: 'apply', itemId: 'title', clipId: 'film' },
      'no motion track yet',
    ],
    ['removing nothing', { type: 'remove' }, 'Give trackId to remove a track'],
    ['faces that are not there', { type: 'blur_faces', itemId: 'film' }, 'No face was found in film.'],
  ])('refuses %s', async (_, operation, message) => {
    const receipt = await edit(operation)
    expect(receipt).toMatchObject({ status: 'invalid', summary: expect.stringContaining(message) })
  })

  // The apply passes the check because the point operation before it will give the film a track.
  // It fails while the edit is being applied, after that track was stored, so the missing track
  // shows that the whole edit is taken back.
  it('stores nothing when a later operation is refused', async () => {
    const receipt = await edit(point, {
      type: 'apply',
      itemId: 'title',
      clipId: 'film',
      channels: ['cornerPin'],
    })
    expect(receipt).toMatchObject({ status: 'invalid', summary: 'Only a plane track pins corners' })
    expect(item('film').motionTracks).toBeUndefined()
  })
})
