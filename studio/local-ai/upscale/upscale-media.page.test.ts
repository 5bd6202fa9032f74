/*
 * Runs whole upscale jobs in a browser, from the import of a file to the copy in the library. A
 * network made here stands in for the trained ones and is registered beside them, so the tests
 * choose it like any other variant. All tests share one project, and a new copy is looked for at
 * the front of its list.
 */
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny'
import { beforeAll, expect, it, vi } from 'vitest'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { cancelMediaJobs } from '@/media/workers/media-jobs'
import { processMedia } from '@/media/workers/media-processor'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace, scratchFiles } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { upscaleNetworks, upscaleVariantsOf } from './published-networks'
import { cancelUpscale, upscaleMedia } from './upscale-media'

const library = () => MediaLibraryStore.getState()

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, cancelMediaJobs })
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 64, height: 36, fps: 10 }, 'film')
  library().setCurrentProject('film')
  // Layers without matrices: kernelOf takes each absent value as 0.
  const layer = { bias: [0, 0, 0, 0] }
  const names = ['', '_1', '_2', '_3', '_4', '_5', '_6'].map((number) => `conv2d${number}_tf`)
  const colors = ['conv2d_7_tf', 'conv2d_7_tf1', 'conv2d_7_tf2']
  const layers = {
    ...Object.fromEntries(names.map((name) => [name, layer])),
    ...Object.fromEntries(colors.map((name) => [name, { ...layer, weights: new Array(224).fill(0) }])),
  }
  // With every weight and bias 0 the network adds no detail, and what remains is the linear
  // enlargement of the picture.
  upscaleNetworks.soft = async () => ({ layers })
})

async function importFilm(width: number, frames: number) {
  const film = await makeTestVideo({ width, height: 36, fps: 10, frames, format: 'mp4', sound: true })
  const [media] = await library().importMediaFromFile(film)
  return media!
}

it('puts a copy of twice the size beside a film, also of one that is worked in pieces', async () => {
  const media = await importFilm(640, 5)
  expect(upscaleVariantsOf(media)).toContain('soft')
  await upscaleMedia(media.id, 'soft')
  const [copy] = library().mediaItems
  expect(copy).toMatchObject({ fileName: 'test (1280 × 72).mp4', width: 1280, height: 72, audioCodec: 'aac' })
  expect(library().upscaleStatus).toEqual({ [media.id]: 'ready' })
  // The scratch file goes away after a success too, not only after a stop.
  expect(await scratchFiles()).toEqual([])

  const file = (await mediaLibraryService.getMediaFile(copy!.id))!
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const numbers: (number | null)[] = []
  for await (const { canvas } of new CanvasSink((await input.getPrimaryVideoTrack())!).canvases()) {
    numbers.push(readFrameNumber(canvas))
  }
  input.dispose()
  // The number is read from the picture itself, so a lost, repeated or swapped frame would show.
  expect(numbers).toEqual([0, 1, 2, 3, 4])
})

it('doubles a picture, which stays as transparent as it was', async () => {
  const canvas = new OffscreenCanvas(20, 10)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#40c080'
  context.fillRect(0, 0, 10, 10)
  const logo = new File([await canvas.convertToBlob()], 'logo.png', { type: 'image/png' })
  const [media] = await library().importMediaFromFile(logo)
  await upscaleMedia(media!.id, 'soft')
  const [copy] = library().mediaItems
  expect(copy).toMatchObject({ fileName: 'logo (40 × 20).png', width: 40, height: 20 })
  const picture = await createImageBitmap((await mediaLibraryService.getMediaFile(copy!.id))!)
  const shown = new OffscreenCanvas(40, 20).getContext('2d')!
  shown.drawImage(picture, 0, 0)
  // The coloured half ends at 10 px, in the copy at 20. Columns 8 and 32 are far enough from that
  // edge that its blending does not reach them.
  expect([...shown.getImageData(8, 8, 1, 1).data]).toEqual([0x40, 0xc0, 0x80, 255])
  expect(shown.getImageData(32, 8, 1, 1).data[3]).toBe(0)
})

it('stops when asked, and leaves nothing behind', async () => {
  const media = await importFilm(64, 60)
  const count = library().mediaItems.length
  const working = upscaleMedia(media.id, 'soft')
  // The job starts by showing 0, so a value above it proves that the worker has reported before
  // the stop is asked for.
  await vi.waitFor(() => expect(library().upscaleProgress[media.id]).toBeGreaterThan(0))
  cancelUpscale(media.id)
  // A stopped job resolves instead of rejecting.
  await working
  expect(library().upscaleStatus[media.id]).toBe('idle')
  expect([library().mediaItems.length, await scratchFiles()]).toEqual([count, []])
})
