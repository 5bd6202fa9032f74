/*
 * Checks that matte frames reach a canvas from both sources: files in the test workspace and
 * results handed over through receiveMattes. Each frame is filled with its own number, so one
 * pixel read back tells which frame was drawn. The functions under test share manifests, chunks
 * and canvases between calls, so these are emptied before each test.
 */
import { beforeEach, expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { writeVisionFile } from '@/storage/workspace/vision-files'
import {
  encodeMatteChunk,
  type MatteManifest,
  matteChunkName,
  type ResultPlace,
  storedResultId,
} from '@/storage/workspace/vision-format'
import type { StoredMatte } from '../records'
import { forgetMattes, matteCanvas, mattesOfItem, receiveMattes, storedMattesOf } from './stored-mattes'

const FPS = 10
/**
 * The 50 frames cover five seconds and split into chunks of 30 and 20. Second 5.5 is (5.5 - 2) *
 * 10 = frame 35, the sixth of the second chunk.
 */
const manifest: MatteManifest = {
  start: 2,
  end: 7,
  fps: FPS,
  frames: 50,
  chunkFrames: 30,
  width: 4,
  height: 2,
  sourceWidth: 40,
  sourceHeight: 20,
}

/** A person cut out and erased, on a clip with depth. */
const clip = makeLayer(
  'clip',
  {},
  {
    type: 'video',
    mediaId: 'film',
    sourceFps: FPS,
    subjectMatte: { kind: 'person', erase: true },
    depth: { mode: 'blur' },
  },
)
/**
 * The order is that of mattesOfItem, which gives all three only for a clip with both an erased
 * subject and depth.
 */
const [cutOut, fill, depth] = mattesOfItem(clip, FPS) as [ResultPlace, ResultPlace, ResultPlace]

/** Every byte of a frame holds its number. */
async function makeMatte(bytesAPixel: number): Promise<StoredMatte> {
  const size = manifest.width * manifest.height * bytesAPixel
  const chunks = [30, 20].map((frames, chunk) =>
    encodeMatteChunk(
      Uint8Array.from({ length: frames * size }, (_, at) => chunk * 30 + Math.floor(at / size)),
    ),
  )
  return { manifest, chunks: (await Promise.all(chunks)).map((chunk) => new Blob([chunk])) }
}

async function store({ mediaId, key }: ResultPlace, { chunks }: StoredMatte): Promise<void> {
  for (const [index, chunk] of chunks.entries()) {
    await writeVisionFile(mediaId, key, matteChunkName(index), await (chunk as Blob).arrayBuffer())
  }
  // Goes last, because a manifest that can be read counts as a whole result.
  await writeVisionFile(mediaId, key, 'manifest.json', JSON.stringify(manifest))
}

async function lastPixel(...moment: Parameters<typeof matteCanvas>): Promise<number[] | null> {
  const picture = await matteCanvas(...moment)
  return picture && [...picture.canvas.getContext('2d')!.getImageData(3, 1, 1, 1).data]
}

beforeEach(forgetMattes)

it('shows what the workspace has of a moment, also what came late, and hands it to a worker', async () => {
  await openTestWorkspace()
  expect(await lastPixel(depth, 5.5, 'grey')).toBeNull()
  await store(depth, await makeMatte(1))
  await store(fill, await makeMatte(4))
  // The look that found nothing is remembered for MISSING_MS, so the stored depth only shows once
  // that has passed.
  await expect.poll(() => lastPixel(depth, 5.5, 'grey')).toEqual([35, 35, 35, 255])
  // Both moments fall in frame 35, so the cached canvas itself comes back.
  expect((await matteCanvas(depth, 5.54, 'grey'))?.canvas).toBe(
    (await matteCanvas(depth, 5.5, 'grey'))?.canvas,
  )

  const sent = await storedMattesOf([{ fps: FPS, items: [clip, makeLayer('plain')] }])
  // The cut-out was never stored, so it is left out.
  expect([...sent.keys()]).toEqual([fill, depth].map(storedResultId))
  forgetMattes()
  // Cloned as a message to a worker would be.
  receiveMattes(structuredClone(sent))
  // Half transparent pixels come back with rounding.
  expect((await lastPixel(fill, 6.9, 'colors'))?.[3]).toBe(49)
})

it('reads what came under an address, and tries again what failed', async () => {
  const matte = await makeMatte(1)
  const damaged = new Blob([new Uint8Array(9)])
  receiveMattes(new Map([[storedResultId(cutOut), { manifest, chunks: [damaged] }]]))
  await expect(matteCanvas(cutOut, 2, 'alpha')).rejects.toThrow()
  const chunks = matte.chunks.map((chunk) => URL.createObjectURL(chunk as Blob))
  receiveMattes(new Map([[storedResultId(cutOut), { manifest, chunks }]]))
  expect((await lastPixel(cutOut, 5.5, 'alpha'))?.[3]).toBe(35)
})
