/*
 * Stabilises a clip that shakes in a known way and checks its record and its motion track. `shake`
 * moves both the drawn spots and the track's samples, so the track should come to rest along with
 * the picture. The steps build on each other: stabilise, lengthen, stabilise again, read, remove.
 */
import { expect, it } from 'vitest'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { measureShake } from '@/media/frames/stabilisation'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { openEditor, startRun } from '../core/editor-fixture'
import { drawSpots, makeDrawnFilm } from './drawn-film-fixture'

const SIZE = { width: 480, height: 270 }
const FRAMES = 30

it('steadies a shaken clip, also where it was made longer since, and takes its tracks along', async () => {
  openEditor()
  const shake = (frame: number) => ({ x: 10 * Math.sin(2 * frame), y: 6 * Math.cos(3 * frame) })
  const film = await makeDrawnFilm({ ...SIZE, fps: 30, frames: FRAMES }, (context, frame) => {
    const { x, y } = shake(frame)
    drawSpots(context, { x: x - 40, y: y - 40, width: 560, height: 350 }, 4, 30)
  })
  mediaBlobUrls.acquire('shaken', film)
  const samples = Array.from({ length: FRAMES }, (_, frame) => ({
    frame,
    x: 200 + shake(frame).x,
    y: 100 + shake(frame).y,
  }))
  const motionTracks = [{ id: 'sign', label: 'Sign', kind: 'point' as const, samples }]
  fillTimeline({ items: [makeClip('clip', 'V1', 0, 12, { mediaId: 'shaken', motionTracks })] })
  const edit = (operation: object) =>
    startRun().call('edit_stabilization', { operations: [{ itemId: 'clip', ...operation }] })
  const clip = () => ItemsStore.getState().itemById.get('clip')!

  await edit({ type: 'stabilize' })
  // The clip was made with 12 frames and now shows 30, so the path from the first call no longer
  // covers it; the range read back below has to reach frame 29.
  updateItem('clip', { durationInFrames: FRAMES, sourceEnd: FRAMES })
  expect(await edit({ type: 'stabilize', mode: 'locked', crop: 'none' })).toMatchObject({ status: 'success' })
  const { before, after } = measureShake(clip().stabilization!)
  expect(before).toBeGreaterThan(10)
  expect(after).toBeLessThan(0.01)
  const steady = clip().motionTracks![0]!.samples
  // Unsteadied, these samples swing by up to 10 px to either side of 200.
  expect(Math.max(...steady.map(({ x }) => Math.abs(x - steady[0]!.x)))).toBeLessThan(1.5)

  const { data } = await startRun().call('read_stabilization', {})
  expect(data).toMatchObject({ clips: [{ itemId: 'clip', mode: 'locked', sourceFrames: [0, FRAMES - 1] }] })
  await edit({ type: 'remove' })
  expect(clip().stabilization).toBeUndefined()
  // Removing the record has to undo the warp on the track too: sample 7 returns to 200 + 10 · sin
  // 14, about 209.9.
  expect(clip().motionTracks![0]!.samples[7]!.x).toBeCloseTo(samples[7]!.x)
})
