/*
 * Exports tiny films through `renderExport`, decodes the files and checks colours in them. A
 * worker is started and warmed up beforehand, and later exports start their own. `renderFilm`
 * returns one answer for each decoded frame, along with whatever the export reports besides its
 * result. The tests compare that report as a whole, so an export that took another path than the
 * worker fails even if its colours are right.
 */
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny'
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { documentPorts } from '@/document/load/ports'
import { exportPorts } from '@/media/export/ports'
import { renderExport } from '@/media/export/render-export'
import { makeTestVideo } from '@/media/media-fixture'
import type { ExportComposition, RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { greenPanorama, makeComposition, makeSolid, makeTransition } from './frame-fixture'

/** The test server sends the modules of a worker one by one: longer than a render waits for it on a busy machine. */
const LOADING_MS = 180_000
const SIZE = { width: 64, height: 36 }

const startWorker = () =>
  new Worker(new URL('./export-render.worker.ts', import.meta.url), { type: 'module' })

beforeAll(async () => {
  const worker = startWorker()
  // The listener is set before the message goes out, so the answer can't be overtaken. Any answer
  // will do: it shows that the modules of the worker have loaded.
  const refusal = new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }))
  worker.postMessage({ type: 'render', requestId: 'early', scopeId: 'none' })
  await refusal
  const workers = [worker]
  // The first export takes the warm worker; after that `pop` finds an empty list and a new one is
  // started.
  exportPorts.createWorker = () => workers.pop() ?? startWorker()
}, LOADING_MS)

it('renders a film in the export worker', async () => {
  const composition = makeComposition(
    [
      makeSolid('left', '#ff0000', { durationInFrames: 5 }),
      makeSolid('right', '#0000ff', { from: 5, durationInFrames: 5 }),
    ],
    {
      ...SIZE,
      durationInFrames: 10,
      transitions: [makeTransition('left', 'right', { durationInFrames: 2 })],
    },
  )
  const { film, colors } = await renderFilm(composition, (context) => {
    // Reads the middle of the picture. Compression shifts colours a little, so red and blue count
    // as mixed when they are less than 60 apart.
    const [red, , blue] = context.getImageData(32, 18, 1, 1).data as unknown as number[]
    return Math.abs(red! - blue!) < 60 ? 'both' : red! > blue! ? 'red' : 'blue'
  })
  expect(film).toEqual({ renderPath: 'worker' })
  // Of the two frames of the transition only frame 5 is a mixture; frame 4 is still red.
  expect(colors.join(' ')).toBe('red red red red red both blue blue blue blue')
})

it('draws vector pictures too, sharp where they are enlarged', async () => {
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="4"><path d="M0 0h4v4h-4z" fill="#fff"/></svg>'
  const src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
  onTestFinished(() => URL.revokeObjectURL(src))
  const drawing = { id: 'drawing', mimeType: 'image/svg+xml' } as MediaMetadata
  MediaLibraryStore.getState().replaceMediaItems([drawing])
  const transform = { width: 64, height: 32 }
  const layer = makeSolid('layer', '', { type: 'image', src, mediaId: 'drawing', transform })
  const composition = makeComposition([layer], { ...SIZE, durationInFrames: 1 })
  const { film, colors } = await renderFilm(composition, (context) => {
    const { data } = context.getImageData(0, 18, 64, 1)
    // The drawing is enlarged eight times, so its white half ends at x = 32. Pixel 30 has to be
    // white and 33 dark already; an enlarged bitmap would blur over that edge. Each pixel takes
    // four bytes, hence the factor.
    return [data[30 * 4]! > 215, data[33 * 4]! < 40]
  })
  expect(film).toEqual({ renderPath: 'worker' })
  expect(colors).toEqual([[true, true]])
})

it('finds the panorama around a 3D scene', async () => {
  const src = URL.createObjectURL(greenPanorama())
  // Kept to be put back after the test, as the ports are shared with the other tests.
  const { resolveMediaUrl } = documentPorts
  onTestFinished(() => {
    URL.revokeObjectURL(src)
    documentPorts.resolveMediaUrl = resolveMediaUrl
  })
  documentPorts.resolveMediaUrl = async (id) => (id === 'sky' ? src : null)
  const source = { kind: 'primitive', shape: 'box' }
  const box = makeSolid('box', '', {
    type: 'model',
    threeD: true,
    source,
    transform: { width: 8, height: 8 },
  })
  const environment = { source: { kind: 'asset', mediaId: 'sky' }, background: 'visible' } as const
  const composition = makeComposition([box], { ...SIZE, durationInFrames: 1, scene3d: { environment } })
  const { film, colors } = await renderFilm(composition, (context) => {
    // Read near a corner, away from the small box, where only the panorama can give the green.
    const [red, green] = context.getImageData(4, 4, 1, 1).data as unknown as number[]
    return green! > 200 && red! < 150
  })
  expect(film).toEqual({ renderPath: 'worker' })
  expect(colors).toEqual([true])
})

it('reads the transparency of a film as the media library says', async () => {
  const film = await makeTestVideo({
    ...{ ...SIZE, fps: 30, frames: 1, format: 'webm' },
    draw(context) {
      // Red 128 at about half alpha. Read as straight, it is multiplied by the alpha and comes out
      // near 64; read as premultiplied, it has been multiplied already and stays near 128.
      context.fillStyle = '#80000080'
      context.fillRect(0, 0, SIZE.width, SIZE.height)
    },
  })
  const src = URL.createObjectURL(film)
  const clip = { type: 'video', src, mediaId: 'film', sourceStart: 0, sourceDuration: 1, transform: SIZE }
  const composition = makeComposition([makeSolid('clip', '', clip)], { ...SIZE, durationInFrames: 1 })
  // A precision of -1 allows a difference of less than 5, which leaves room for the losses of two
  // encodings.
  const near = (value: number) => expect.closeTo(value, -1)
  const redOf = async (interpretation: string) => {
    vi.spyOn(documentPorts.mediaAlphaSettings, 'read').mockReturnValue({ film: { interpretation } })
    const { film, colors } = await renderFilm(
      composition,
      (context) => context.getImageData(32, 18, 1, 1).data[0]!,
    )
    expect(film).toEqual({ renderPath: 'worker' })
    return colors[0]!
  }
  // The two exports run one after the other, so each reads the setting that was mocked for it.
  expect([await redOf('straight'), await redOf('premultiplied')]).toEqual([64, 128].map(near))
})

async function renderFilm<Color>(
  composition: ExportComposition,
  colorOf: (context: OffscreenCanvasRenderingContext2D) => Color,
) {
  const clientSettings: RenderSettings = {
    mode: 'video',
    codec: 'vp8',
    audioCodec: 'opus',
    container: 'webm',
    quality: 'high',
    resolution: SIZE,
    fps: 30,
    videoBitrate: 1_000_000,
    audioBitrate: 192_000,
    subtitleMode: 'off',
    colorSpace: 'srgb',
  }
  // Everything but `result` stays in `film`, so an extra field in the report would fail the
  // comparison in the tests.
  const { result, ...film } = await renderExport({
    clientSettings,
    exportMode: 'video',
    composition,
    signal: new AbortController().signal,
    scope: bindHeadlessStorage('export-render-test'),
  })
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(result.blob) })
  const track = (await input.getPrimaryVideoTrack())!
  const colors: Color[] = []
  // With a pool of one, the same canvas is used again for the next frame. `colorOf` has to read
  // its pixels at once and must not keep the context.
  for await (const { canvas } of new CanvasSink(track, { poolSize: 1 }).canvases()) {
    colors.push(colorOf(canvas.getContext('2d') as OffscreenCanvasRenderingContext2D))
  }
  return { film, colors }
}
