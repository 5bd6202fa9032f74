/*
 * Runs interpolation in a browser page with real workers, encoders and a test workspace. The tests
 * share one library store and import short films into it, then follow a job to its end by success,
 * by a cancel that the worker never hears, and by a change of project. They look at the status
 * shown and, where files are written, at the scratch folder, which must end up empty.
 */
import { ALL_FORMATS, BlobSource, Input, VideoSampleSink } from 'mediabunny'
import { beforeAll, expect, it, vi } from 'vitest'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace, scratchFiles } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { makeTestVideo } from '../media-fixture'
import { cancelMediaJobs } from '../workers/media-jobs'
import { processMedia } from '../workers/media-processor'
import { cancelInterpolation, interpolateMedia } from './interpolate-media'

const library = () => MediaLibraryStore.getState()

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, cancelMediaJobs })
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 64, height: 36, fps: 10 }, 'film')
  library().setCurrentProject('film')
})

async function importFilm(frames: number) {
  const film = await makeTestVideo({ width: 64, height: 36, fps: 10, frames, format: 'mp4', sound: true })
  const [media] = await library().importMediaFromFile(film)
  return media!
}

it('puts a copy with twice the frames and the same sound beside a film', async () => {
  const media = await importFilm(20)
  await interpolateMedia(media.id, 2)
  // The finished copy is put at the front of the list, before its original.
  const [copy] = library().mediaItems
  expect(copy).toMatchObject({ fileName: 'test (20 fps).mp4', fps: 20, audioCodec: 'aac', width: 64 })
  expect(library().interpolationStatus).toEqual({ [media.id]: 'ready' })
  expect(await scratchFiles()).toEqual([])

  const file = (await mediaLibraryService.getMediaFile(copy!.id))!
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const times: number[] = []
  for await (const sample of new VideoSampleSink((await input.getPrimaryVideoTrack())!).samples()) {
    times.push(sample.timestamp)
    sample.close()
  }
  input.dispose()
  // Times become frame numbers at 20 fps. The 20 source frames have 19 gaps of two pictures and
  // one last picture, so 0 to 38.
  expect(times.map((time) => Math.round(time * 20))).toEqual(Array.from({ length: 39 }, (_, frame) => frame))
})

it('gives up a worker that does not stop', async () => {
  const media = await importFilm(2)
  const send = Worker.prototype.postMessage
  // Messages with a job id are swallowed, while the one that sets up storage passes. The worker
  // thus neither starts nor hears the cancel, and the timeout has to end the job.
  const sending = vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (
    this: Worker,
    ...sent
  ) {
    if (!('jobId' in sent[0])) send.apply(this, sent as Parameters<typeof send>)
  })
  const working = interpolateMedia(media.id, 2)
  // Cancelling before the request is sent would end the job earlier, without the timeout.
  await vi.waitFor(() =>
    expect(sending).toHaveBeenCalledWith(expect.objectContaining({ type: 'interpolate' })),
  )
  cancelInterpolation(media.id)
  await working
  expect(library().interpolationStatus).toMatchObject({ [media.id]: 'idle' })
  sending.mockRestore()
})

it('stops when another project opens, and leaves nothing behind', async () => {
  const media = await importFilm(40)
  const working = interpolateMedia(media.id, 4)
  // Progress above 0 shows that the worker is in the middle of the film when the project changes.
  await vi.waitFor(() => expect(library().interpolationProgress[media.id]).toBeGreaterThan(0))
  library().setCurrentProject('other')
  await working
  expect([library().mediaItems, library().interpolationStatus, await scratchFiles()]).toEqual([[], {}, []])
})
