import { beforeAll, expect, it, vi } from 'vitest'
import { newReason } from '@/base/text-error'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TimelineItem, VisionJob } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { fillOfMatte, matteCanvas } from '@/media/frames/stored-mattes'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { cancelMediaJobs } from '@/media/workers/media-jobs'
import { processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { LocalRuntimeStore, RuntimeRegistry } from '../models/runtimes'
import { storeTinyModels } from '../models/tiny-models-fixture'
import { followClipVision } from './clip-vision'
import { segmentCandidates } from './segmentation'
import { fillJobState, matteJobStatus, requestVisionJob } from './vision-jobs'
import { forgetVisionFailure, setVisionJobState, visionJobState } from './vision-states'

const FPS = 10
const FRAMES = 40
let film: File
let clip: TimelineItem

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, cancelMediaJobs })
  await storeTinyModels()
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 64, height: 36, fps: FPS }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
  film = await makeTestVideo({ width: 128, height: 64, fps: FPS, frames: FRAMES, format: 'mp4' })
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(film)
  clip = {
    id: 'clip',
    type: 'video',
    mediaId: media!.id,
    trackId: 'V1',
    label: '',
    from: 0,
    durationInFrames: FRAMES,
    sourceFps: FPS,
    sourceStart: 0,
    sourceEnd: FRAMES,
    sourceDuration: FRAMES,
    speed: 1,
    subjectMatte: { kind: 'object', point: [0.1, 0.1], at: 2 },
    depth: { mode: 'blur' },
  } as TimelineItem
})

async function finish(job: VisionJob): Promise<void> {
  expect(await requestVisionJob(job, 'Subject matte', 'film')).toMatchObject({ state: 'working' })
  await vi.waitFor(() => expect(visionJobState(job)?.state).not.toBe('working'), 20_000)
  expect(visionJobState(job)).toMatchObject({ state: 'ready', manifest: { frames: FRAMES, chunkFrames: 30 } })
}

async function expectEveryFrame(job: VisionJob): Promise<void> {
  for (let frame = 0; frame < FRAMES; frame++) {
    const picture = await matteCanvas(job, frame / FPS, 'grey')
    expect(readFrameNumber(picture!.canvas)).toBe(frame)
  }
}

it('follows an object on to the end and back to the start, and finds the result again', async () => {
  const job = segmentationJobFor(clip, FPS)!
  await finish(job)
  await expectEveryFrame(job)
  expect(await requestVisionJob(job, 'Subject matte', 'film')).toMatchObject({ state: 'ready' })
  expect(await matteJobStatus(job, 'Subject matte', 'film')).toMatchObject({ state: 'ready' })
  await vi.waitFor(() =>
    expect(BackgroundTaskRegistry.list()).toMatchObject([
      { title: 'Subject matte', status: 'completed', delivered: true },
    ]),
  )
})

it('lists the models that are loaded, and unloads them', async () => {
  const [runtime] = Object.values(LocalRuntimeStore.getState().runtimesById)
  expect(runtime).toMatchObject({ modelLabel: 'SAM 2.1', state: 'ready', activeJobs: 0, backend: 'wasm' })
  expect(await RuntimeRegistry.unloadAll()).toBe(1)
  const [mask] = await segmentCandidates(film, 0.05, [0.1, 0.1])
  expect(mask).toMatchObject({ area: 1 / 16, box: [0, 0, 0.25, 0.25] })
})

it('answers clicks on several frames at once with the masks of each', async () => {
  const pick = async (seconds: number) => (await segmentCandidates(film, seconds, [0.1, 0.1]))[0]?.area
  const moments = [0.15, 0.35, 0.75, 0.35]
  const areas = await Promise.all(moments.map(pick))
  expect(new Set(areas).size).toBe(3)
  for (const [at, moment] of moments.entries()) expect(await pick(moment)).toBe(areas[at])
})

it('makes a depth map of every frame', async () => {
  const job = depthJobFor(clip, FPS)!
  await finish(job)
  await expectEveryFrame(job)
})

it('works out what the clips of a project need, also the place behind an erased object', async () => {
  const erased = { ...clip, subjectMatte: { ...clip.subjectMatte, at: 1, erase: true } } as TimelineItem
  const matte = segmentationJobFor(erased, FPS)!
  const { mediaId, key } = matte
  const depth = depthJobFor(erased, FPS)!
  setVisionJobState(depth, { state: 'failed' })
  fillTimeline({ items: [erased], fps: FPS })
  const end = followClipVision('film')
  await vi.waitFor(() => expect(fillJobState(mediaId, key)?.state).toBe('ready'), 20_000)
  const fill = await matteCanvas(fillOfMatte(matte), 0, 'colors')
  expect(fill).toMatchObject({ manifest: { matteKey: key, frames: FRAMES } })
  expect(visionJobState(depth)?.state).toBe('failed')
  forgetVisionFailure(depth)
  await vi.waitFor(() => expect(visionJobState(depth)?.state).toBe('ready'), 5_000)
  end()
})

it('tells why it could not work', async () => {
  const job = { ...depthJobFor(clip, FPS)!, mediaId: 'gone' }
  await requestVisionJob(job, 'Depth map', 'film')
  await vi.waitFor(() =>
    expect(visionJobState(job)).toEqual({
      state: 'failed',
      error: newReason('errors.clipFileMissing'),
    }),
  )
})
