/*
 * Checks that times lead to the right matte frame, and that chunks are named, counted and packed
 * so that Node's own gunzip can read them.
 */
import { gunzipSync } from 'node:zlib'
import { expect, it } from 'vitest'
import {
  decodeMatteChunk,
  encodeMatteChunk,
  type MatteManifest,
  matteChunkCount,
  matteChunkName,
  matteFrameIndex,
} from './vision-format'

const manifest: MatteManifest = {
  start: 2,
  end: 5,
  fps: 30,
  frames: 90,
  chunkFrames: 30,
  width: 2,
  height: 2,
  sourceWidth: 4,
  sourceHeight: 4,
}

it('finds every frame by its own time, whatever rounding did to it', () => {
  for (const fps of [23.976, 24, 29.97, 30, 59.94]) {
    for (let frame = 0; frame < 90; frame++) {
      expect(matteFrameIndex({ ...manifest, fps }, 2 + frame / fps)).toBe(frame)
    }
  }
  // Times outside the matte get its first or last frame. 4.999 is 2.999 × 30 = 89.97 frames in,
  // which still belongs to frame 89.
  expect([0, 1.99, 4.999, 9].map((seconds) => matteFrameIndex(manifest, seconds))).toEqual([0, 0, 89, 89])
})

it('names and counts chunks, and packs them as any gzip reader expects', async () => {
  expect(matteChunkName(7)).toBe('chunk-00007.bin')
  // A chunk that is only partly filled counts: 61 frames need 3 chunks of 30.
  expect([0, 61, 91].map((frames) => matteChunkCount({ frames, chunkFrames: 30 }))).toEqual([0, 3, 4])
  const frames = Uint8Array.from({ length: 100_000 }, (_, index) => (index % 7 === 0 ? 255 : 0))
  const packed = await encodeMatteChunk(frames)
  expect(packed.byteLength).toBeLessThan(2000)
  expect(new Uint8Array(gunzipSync(packed))).toEqual(frames)
  expect(await decodeMatteChunk(packed)).toEqual(frames)
})
