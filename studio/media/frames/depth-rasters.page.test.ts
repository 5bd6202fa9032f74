/*
 * Stores a small depth map and checks the grey that comes back for several moments. The first read
 * comes before anything is stored, so the map is remembered as missing for a while, and the later
 * read has to be repeated until it is found.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import { depthJobFor } from '@/document/values/depth'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { writeVisionFile } from '@/storage/workspace/vision-files'
import { encodeMatteChunk, matteChunkName } from '@/storage/workspace/vision-format'
import { cachedDepthRaster } from './depth-rasters'

it('shows the stored depth of a moment', async () => {
  await openTestWorkspace()
  const clip = makeLayer(
    'clip',
    {},
    { type: 'video', mediaId: 'film', sourceFps: 10, depth: { mode: 'blur' } },
  )
  const { signal } = new AbortController()
  const readDepth = async (seconds: number) => {
    const raster = await cachedDepthRaster(clip, 10, signal, seconds)
    return raster && [...raster.canvas.getContext('2d')!.getImageData(1, 0, 1, 1).data]
  }
  expect(await readDepth(0)).toBeNull()

  const { key } = depthJobFor(clip, 10)!
  const size = { width: 2, height: 1, sourceWidth: 64, sourceHeight: 32 }
  const manifest = { start: 0, end: 4, fps: 10, frames: 40, chunkFrames: 30, ...size }
  for (const [index, frames] of [30, 10].entries()) {
    // The grey tells the frame: five times its number, plus 1 in the right pixel. At 0.5 s that is
    // 5 × 5 + 1 = 26, and at 3.2 s, in the second chunk, 32 × 5 + 1 = 161.
    const depths = Uint8Array.from({ length: frames * 2 }, (_, at) => (index * 30 + (at >> 1)) * 5 + (at & 1))
    const chunk = await encodeMatteChunk(depths)
    await writeVisionFile('film', key, matteChunkName(index), chunk.buffer)
  }
  // Written last, because the reader starts from the manifest and expects the chunks to be there.
  await writeVisionFile('film', key, 'manifest.json', JSON.stringify(manifest))
  await expect.poll(() => readDepth(0.5)).toEqual([26, 26, 26, 255])
  expect(await readDepth(3.2)).toEqual([161, 161, 161, 255])
  expect(await cachedDepthRaster(makeLayer('plain'), 10, signal, 0)).toBeNull()
})
