/*
 * Draws films whose motion follows a known formula, tracks a region, the camera or the pointer in
 * them through the worker client, and measures how far the answers lie from the drawn places. Each
 * film is registered with `mediaBlobUrls` under the `mediaId` that its request names, and this has
 * to happen before the request. One film of 40 frames is made before the tests and shared by
 * several of them; the camera and pointer tests draw their own.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { retimeFilm } from '@/media/frames/retimed-film-fixture'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { drawSpots, makeDrawnFilm } from './drawn-film-fixture'
import { requestTracking } from './worker-client'

const FPS = 30
const SIZE = { width: 960, height: 540 }
/**
 * `toFrame` is left out of the range, so this covers frames 0 to 39, all of the shared film.
 */
const range = { mediaId: 'film', sourceFps: FPS, fromFrame: 0, toFrame: 40 }
/**
 * The first frame without the box and with another field; 29 is the last one on which it can be
 * followed.
 */
const CUT = 30
const { signal } = new AbortController()

/** A spotted box on a spotted field, up to a cut. */
const boxAt = (frame: number) => ({ x: 200 + 9 * frame, y: 150 + 3 * frame })

let film: Blob

beforeAll(async () => {
  film = await makeDrawnFilm({ ...SIZE, fps: FPS, frames: 40 }, (context, frame) => {
    drawSpots(context, { x: 0, y: 0, ...SIZE }, frame < CUT ? 1 : 2, 50)
    if (frame < CUT) drawSpots(context, { ...boxAt(frame), width: 160, height: 120 }, 3, 16)
  })
  mediaBlobUrls.acquire('film', film)
})

describe('tracking a film', () => {
  it.each([
    { kind: 'point', x: 280, y: 210 } as const,
    { kind: 'object', x: 280, y: 210, width: 150, height: 110 } as const,
  ])('follows a $kind in pixels of the source and loses it at the cut', async (region) => {
    const seen: number[] = []
    const track = await requestTracking(
      { ...range, type: 'region', region },
      { signal, onFrame: (frame) => seen.push(frame) },
    )
    expect(track).toMatchObject({ sourceWidth: 960, sourceHeight: 540, lostAt: CUT })
    expect(track.samples.map(({ frame }) => frame)).toEqual(Array.from({ length: CUT }, (_, frame) => frame))
    expect(seen).toHaveLength(CUT)
    // 80 and 60 are half the box, so the distance is to its centre. At frame 0 that is (280, 210),
    // where both regions start; at frame 10 it is (370, 240).
    const misses = track.samples.map(({ frame, x, y }) =>
      Math.hypot(x - boxAt(frame).x - 80, y - boxAt(frame).y - 60),
    )
    expect(Math.max(...misses)).toBeLessThan(1)
  })

  it('counts from the first picture of a film that the lead of its sound holds up', async () => {
    // 0.023 s is 0.69 of a frame at 30 fps. The first picture must still count as frame 0 and the
    // cut as frame 30.
    const times = Array.from({ length: 40 }, (_, frame) => frame / FPS + 0.023)
    mediaBlobUrls.acquire('late', await retimeFilm(film, { times }))
    const region = { kind: 'point', x: 280, y: 210 } as const
    const track = await requestTracking({ ...range, mediaId: 'late', type: 'region', region }, { signal })
    expect([track.samples[0]?.frame, track.lostAt]).toEqual([0, CUT])
  })

  it('measures how a hand holds the camera', async () => {
    // Both parts are 0 at frame 0, which lets the path be compared with them directly. Later x
    // stays within 12 px either way and y between -14 and 0.
    const shake = (frame: number) => ({ x: 12 * Math.sin(frame), y: 7 * Math.cos(1.7 * frame) - 7 })
    const film = await makeDrawnFilm({ ...SIZE, fps: FPS, frames: 20 }, (context, frame) => {
      const { x, y } = shake(frame)
      // The field reaches 60 px past each side of the picture, more than the largest shift, so no
      // bare edge moves into view.
      drawSpots(context, { x: x - 60, y: y - 60, width: 1080, height: 660 }, 5, 40)
    })
    mediaBlobUrls.acquire('shaken', film)
    const { path } = await requestTracking({ ...range, mediaId: 'shaken', type: 'camera' }, { signal })
    const misses = path.map(({ frame, x, y }) => Math.hypot(x - shake(frame).x, y - shake(frame).y))
    expect(path).toHaveLength(20)
    expect(Math.max(...misses)).toBeLessThan(1)
  })

  it('finds the pointer of a screen recording, and where it clicked', async () => {
    // The pointer reaches (575, 210), which is on the button, at frame 19, rests there up to frame
    // 49 and then leaves to the left by 12 px a frame.
    const pointerAt = (frame: number) => ({
      x: frame < 20 ? 100 + 25 * frame : frame < 50 ? 575 : 575 - 12 * (frame - 49),
      y: frame < 20 ? 400 - 10 * frame : 210,
    })
    const film = await makeDrawnFilm({ ...SIZE, fps: FPS, frames: 70 }, (context, frame) => {
      context.fillStyle = '#f0f0f0'
      context.fillRect(0, 0, SIZE.width, SIZE.height)
      // The button lights up once it is pressed.
      context.fillStyle = frame < 30 ? '#405070' : '#80a0ff'
      context.fillRect(520, 180, 140, 60)
      const { x, y } = pointerAt(frame)
      context.fillStyle = '#000000'
      context.fillRect(x - 7, y - 10, 14, 20)
    })
    mediaBlobUrls.acquire('recording', film)
    const { track, sourceWidth } = await requestTracking(
      { ...range, toFrame: 70, mediaId: 'recording', type: 'cursor' },
      { signal },
    )
    expect(track.samples).toHaveLength(70)
    // The button changes colour at frame 30 while the pointer rests on it, and that is the only
    // click to find.
    expect(track.clicks).toEqual([30])
    // Samples are in px of the picture that was tracked, which may be smaller than the source. A
    // source of 960 px tracked at 640 px gives a factor of 1.5.
    const scale = sourceWidth / track.width
    for (const frame of [10, 18, 40, 60]) {
      const { x, y } = track.samples[frame]!
      expect(Math.hypot(x * scale - pointerAt(frame).x, y * scale - pointerAt(frame).y)).toBeLessThan(8)
    }
  })

  it('ends with the reason of an abort, and tells what it cannot track', async () => {
    const ending = new AbortController()
    const reason = new DOMException('Enough', 'AbortError')
    // The abort comes from within the first progress call, so the work has already begun. `toBe`
    // asks for the very same reason object, not a copy or a wrapper.
    const run = requestTracking(
      { ...range, type: 'camera' },
      { signal: ending.signal, onFrame: () => ending.abort(reason) },
    )
    await expect(run).rejects.toBe(reason)
    mediaBlobUrls.acquire('noise', new Blob([new Uint8Array(200)]))
    await expect(
      requestTracking({ ...range, mediaId: 'noise', type: 'camera' }, { signal }),
    ).rejects.toThrow()
  })
})
