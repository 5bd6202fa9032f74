/*
 * Times one rendered frame of the stage film in preview and in export, each without and with depth
 * of field. It then renders the same frame in both modes and throws when the two pictures drift
 * too far apart. That comparison stands at the top level of the module, outside any bench, so a
 * large difference fails the whole run.
 */
import { bench, describe } from 'vitest'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { requestCachedDevice } from '@/gpu/device'
import type { RenderOrchestrator } from '@/render/frame/orchestrator'
import { openTestRenderer } from '@/render/frame/renderer-fixture'
import { makeStageFilm, SIZE } from './film'

registerBuiltInEffects()

/** Of the full scale, over all pixels: a preview on a software GPU blurs at half the size. */
const LARGEST_MEAN_DIFFERENCE = 0.02
const COMPARED_FRAME = 24

const openFilm = async (mode: 'preview' | 'export', depthOfField: boolean) =>
  (await openTestRenderer(makeStageFilm(depthOfField), { mode, strictMedia: true })).orchestrator

for (const mode of ['preview', 'export'] as const) {
  describe(`${SIZE.width} × ${SIZE.height}, ${mode}`, async () => {
    const device = await requestCachedDevice()
    for (const depthOfField of [false, true]) {
      const film = await openFilm(mode, depthOfField)
      let frame = 0
      bench(
        depthOfField ? 'through an open lens' : 'sharp',
        async () => {
          // The remainder keeps the frame between 0 and 59: the 60th call draws frame 59, the 61st
          // frame 0 again.
          await film.renderFrame(frame++ % 60)
          // Rendering only hands work to the GPU, so without this wait its share would be missing
          // from the time.
          await device?.queue.onSubmittedWorkDone()
        },
        { iterations: 6, time: 0, warmupIterations: 2, warmupTime: 0 },
      )
    }
  })
}

for (const depthOfField of [false, true]) {
  const [preview, exported] = await Promise.all([
    openFilm('preview', depthOfField).then(pixelsOf),
    openFilm('export', depthOfField).then(pixelsOf),
  ])
  const sum = preview.reduce((total, value, at) => total + Math.abs(value - exported[at]!), 0)
  // The mean gap per byte, alpha included, brought to 0 to 1: a gap of 5.1 gives 0.02, the limit.
  const difference = sum / preview.length / 255
  if (difference > LARGEST_MEAN_DIFFERENCE) {
    throw new Error(`Preview and export differ by ${(100 * difference).toFixed(2)} %`)
  }
  console.info(`Preview and export differ by ${(100 * difference).toFixed(2)} %`)
}

async function pixelsOf(film: RenderOrchestrator): Promise<Uint8ClampedArray> {
  // The first one may come before the solids are built.
  for (const frame of [COMPARED_FRAME + 1, COMPARED_FRAME]) await film.renderFrame(frame)
  const { width, height } = film.getCanvas()
  // Pixels can be read back from a 2D context only, and the copy has to be drawn before the film
  // is disposed of.
  const copy = new OffscreenCanvas(width, height).getContext('2d')!
  copy.drawImage(film.getCanvas(), 0, 0)
  film.dispose()
  return copy.getImageData(0, 0, width, height).data
}
