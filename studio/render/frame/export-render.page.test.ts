import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { exportPorts } from '@/media/export/ports'
import { renderExport } from '@/media/export/render-export'
import type { RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { makeComposition, makeSolid, makeTransition } from './frame-fixture'

/** The test server sends the modules of a worker one by one: longer than a render waits for it on a busy machine. */
const LOADING_MS = 180_000
const SIZE = { width: 64, height: 36 }

beforeAll(async () => {
  const worker = new Worker(new URL('./export-render.worker.ts', import.meta.url), { type: 'module' })
  const refusal = new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }))
  worker.postMessage({ type: 'render', requestId: 'early', scopeId: 'none' })
  await refusal
  exportPorts.createWorker = () => worker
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
  const settings: RenderSettings = {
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
  const { result, renderPath, fallbackReason } = await renderExport({
    clientSettings: settings,
    exportMode: 'video',
    composition,
    signal: new AbortController().signal,
    scope: bindHeadlessStorage('export-render-test'),
  })
  expect([renderPath, fallbackReason]).toEqual(['worker', undefined])

  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(result.blob) })
  const track = (await input.getPrimaryVideoTrack())!
  const colors: string[] = []
  for await (const { canvas } of new CanvasSink(track, { poolSize: 1 }).canvases()) {
    const [red, , blue] = canvas.getContext('2d')!.getImageData(32, 18, 1, 1).data as unknown as number[]
    colors.push(Math.abs(red! - blue!) < 60 ? 'both' : red! > blue! ? 'red' : 'blue')
  }
  expect(colors.join(' ')).toBe('red red red red red both blue blue blue blue')
})
