/*
 * Runs freeze frames against a real test workspace, with a generated video whose pictures carry
 * their own numbers. One film is imported for all tests, while the timeline is filled anew before
 * each. The tests follow a still from the cut on the timeline to the stored PNG, and check by the
 * count of stored media that refused, interrupted and discarded freezes leave nothing there.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { generateThumbnail, processMedia } from '../workers/media-processor'
import { insertFreezeFrame, prepareFreezeFrame } from './freeze-frame'

const PROJECT = 'film'

let film: MediaMetadata

const stored = () => mediaLibraryService.getMediaForProject(PROJECT)
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!

beforeAll(async () => {
  // The import below needs these ports, so they are set before it.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  await openTestWorkspace()
  const { project } = await createProject(
    { name: PROJECT, description: '', width: 64, height: 36, fps: 30 },
    PROJECT,
  )
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject(PROJECT)
  // WebM rounds the times of its pictures to milliseconds.
  const file = await makeTestVideo({ width: 64, height: 36, fps: 25, frames: 50, format: 'webm' })
  const [imported] = await MediaLibraryStore.getState().importMediaFromFile(file)
  film = MediaLibraryStore.getState().mediaById[imported!.id]!
})

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // Source frames 5 to 30 at 25 fps last one second, which is the 30 timeline frames of each clip
  // at 30 fps.
  const source = { mediaId: film.id, sourceFps: 25, sourceStart: 5, sourceEnd: 30, sourceDuration: 50 }
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 100, 130, { ...source, label: 'Harbour/dawn' }),
      makeClip('next', 'V1', 130, 160, source),
      makeClip('last', 'V1', 160, 190, source),
      makeClip('sound', 'A1', 100, 190),
    ],
    transitions: [makeCrossfade('next', 'last', 10)],
  })
})

it('holds the picture at the frame for two seconds, and keeps it with the media', async () => {
  // Two seconds are 60 frames: the hold covers 112 to 172, the remaining 18 frames of the shot end
  // at 190, and the later clips move by 60. The sound stays where it was.
  expect(await insertFreezeFrame('shot', 112)).toBe(true)
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [100, 112],
      [112, 172],
      [172, 190],
      [190, 220],
      [220, 250],
    ],
    [[100, 190]],
  ])
  // A placed still is put at the front of the library.
  const [still] = MediaLibraryStore.getState().mediaItems
  expect(still).toMatchObject({
    fileName: 'freeze-frame-Harbour_dawn-0.600s.png',
    width: 64,
    height: 36,
    codec: 'png',
    tags: ['freeze-frame'],
  })
  const picture = await createImageBitmap((await mediaLibraryService.getMediaFile(still!.id))!)
  // Frame 112 is 12 frames into the clip, or 0.4 seconds; with the 0.2 seconds of source start
  // that gives 0.6, and 0.6 × 25 is picture 15.
  expect(readFrameNumber(picture)).toBe(15)
  expect(PlaybackStore.getState().currentFrame).toBe(112)
})

it.each([
  ['the first frame of a clip', 'shot', 100],
  ['a frame behind it', 'shot', 130],
  ['a transition', 'next', 158],
  ['a sound', 'sound', 120],
])('takes nothing from %s', async (_place, itemId, frame) => {
  const before = await stored()
  expect(await insertFreezeFrame(itemId, frame)).toBe(false)
  expect(await stored()).toHaveLength(before.length)
})

it('leaves nothing behind when the clip changes meanwhile', async () => {
  const before = await stored()
  const preparing = prepareFreezeFrame(itemOf('shot'), 112, 60, PROJECT)
  // Runs while the preparation still waits, and replaces the item that its guard holds on to.
  ItemsStore.getState()._updateItems([['shot', { durationInFrames: 20 }]])
  await expect(preparing).rejects.toThrow('The freeze source or editing context changed.')
  expect(await stored()).toHaveLength(before.length)
})

it('takes an unplaced still out of the project again', async () => {
  const before = await stored()
  const { discard } = await prepareFreezeFrame(itemOf('shot'), 112, 60, PROJECT)
  expect(await stored()).toHaveLength(before.length + 1)
  // Two calls at once must remove the still a single time and both resolve.
  await Promise.all([discard(), discard()])
  expect(await stored()).toHaveLength(before.length)
})
