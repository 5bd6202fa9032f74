/*
 * Draws a film of four frames in which a spotted square moves 6 px a frame over a spotted ground,
 * and hands it with the known places to the benchmark. The limits below hold for the worst frame,
 * in export and preview alike.
 */
import { beforeAll, expect, it } from 'vitest'
import { drawSpots, makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { installHarness } from '../page/install'
import { registerChecks } from './register'

const SIZE = { width: 640, height: 360 }
const FACE = 120

beforeAll(() => installHarness())

it('keeps layers on tracked faces, and blurs nothing but them', { timeout: 120_000 }, async () => {
  const faces = Array.from({ length: 4 }, (_, frame) => ({ x: 200 + 6 * frame, y: 150, size: FACE }))
  const film = await makeDrawnFilm({ ...SIZE, fps: 30, frames: faces.length }, (context, frame) => {
    drawSpots(context, { x: 0, y: 0, ...SIZE }, 1, 20)
    const { x, y } = faces[frame]!
    // The benchmark takes x and y as the middle of the face, so the square starts half a face
    // before them.
    drawSpots(context, { x: x - FACE / 2, y: y - FACE / 2, width: FACE, height: FACE }, 2, 8)
  })
  const url = URL.createObjectURL(film)
  ObjectUrlRegistry.register(url, film)
  const { trackAttachBench } = registerChecks()
  const result = await trackAttachBench({ footage: { mediaId: 'film', url, fps: 30, faces, ...SIZE } })
  ObjectUrlRegistry.unregister(url)
  const { objectFollow, headLock, trackedCaption, blurFaces } = result
  // 48 is the length of the benchmark's own head track, not of this film: the hat has to be
  // visible on each of its frames.
  expect(headLock.followedFrames).toBe(48)
  for (const mode of ['export', 'preview'] as const) {
    expect(objectFollow[mode].place.max).toBeLessThan(0.5)
    expect(headLock[mode].place.max).toBeLessThan(0.5)
    expect(headLock[mode].tilt.max).toBeLessThan(0.5)
    expect(headLock[mode].area.max).toBeLessThan(0.1)
    expect(trackedCaption[mode].drift.max).toBeLessThan(1)
    expect(blurFaces[mode].detailKept.max).toBeLessThan(0.3)
    // Roundings: a film alone isn't drawn by the GPU where there is no graphics card.
    expect(blurFaces[mode].backgroundChange.max).toBeLessThan(0.5)
  }
})
