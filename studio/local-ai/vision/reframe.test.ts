/*
 * Checks the arithmetic of reframing and of the cursor zoom on made-up numbers, without a film or
 * a model. Subjects are given as one point a frame in source pixels, and the results are read as
 * offsets of the enlarged picture from the middle of the canvas. Most framing cases vary one
 * shared input of a wide film on a tall canvas, so its scale and its limits hold for them too.
 */
import { describe, expect, it } from 'vitest'
import type { CursorTrack } from '@/executor/tracking/cursor-track'
import { type CursorZoomInput, cursorPans, cursorZoomKeys } from './cursor-zoom'
import { detectPictureBars } from './reframe-bars'
import { shotSubject } from './reframe-faces'
import { type FramingInput, framingGeometry, framingKeys, framingPath } from './reframe-framing'
import { gaussianSmoothPath, simplifyPath } from './reframe-paths'

const frames = (count: number) => Array.from({ length: count }, (_, frame) => frame)

/** A wide film on a tall canvas: 1920 × 1080 grows to 3413 × 1920. */
const wide: FramingInput = {
  source: { width: 1920, height: 1080 },
  canvas: { width: 1080, height: 1920 },
  fps: 30,
  sourceFrames: frames(120),
  cuts: [],
  subject: [],
}
/**
 * The height decides the scale, about 1.78. The width of 3413 then leaves (3413 - 1080) / 2, about
 * 1167 pixels, to move either way.
 */
const SCALE = 1920 / 1080

/** Where the subject shows on the canvas, from its middle. */
const shownAt = (x: number, position: number) => position + (x - 960) * SCALE

describe('framing', () => {
  // The walk goes from 100 to 1766, too near the edges to be centred there. At 100 the subject is
  // 1529 left of the middle, the picture can give back only 1167, and so it shows 362 off centre,
  // still inside the half width of 540.
  it('keeps a subject that walks through the picture in view, smoothly, with the edges hidden', () => {
    const subject = frames(120).map((frame) => ({ frame, x: 100 + 14 * frame, y: 500 }))
    const input = { ...wide, subject }
    const path = framingPath(input)
    const { bounds } = framingGeometry(input)
    const places = frames(120).map((frame) => path.get(frame)!)
    for (const [frame, { x, y }] of places.entries()) {
      expect(x).toBeGreaterThanOrEqual(bounds.minX)
      expect(x).toBeLessThanOrEqual(bounds.maxX)
      expect(y).toBeCloseTo(0)
      expect(Math.abs(shownAt(subject[frame]!.x, x))).toBeLessThan(540)
    }
    // The second difference of three neighbouring places, which is the change of speed from one
    // frame to the next; a small maximum means no visible jerk.
    const turns = places.slice(2).map(({ x }, at) => Math.abs(x - 2 * places[at + 1]!.x + places[at]!.x))
    expect(Math.max(...turns)).toBeLessThan(10)
    const { keys } = framingKeys(input, path)
    expect(keys.length).toBeLessThan(40)
  })

  // The subject moves 25 source pixels a frame, about 44 on the canvas. The limit of 486 keeps it
  // a little inside the edge at 540, so smoothing may not lag far behind.
  it('keeps up with a subject that runs', () => {
    const subject = frames(60).map((frame) => ({ frame, x: 200 + 25 * frame, y: 500 }))
    const path = framingPath({ ...wide, sourceFrames: frames(60), subject })
    const offsets = subject.map(({ frame, x }) => Math.abs(shownAt(x, path.get(frame)!.x)))
    expect(Math.max(...offsets)).toBeLessThan(0.45 * 1080)
  })

  // The swing of 80 source pixels is about 142 on the canvas each way. One single x over all keys
  // proves that the picture does not move at all.
  it('stands still for a subject that only fidgets', () => {
    const subject = frames(120).map((frame) => ({ frame, x: 700 + 80 * Math.sin(frame / 5), y: 500 }))
    const { keys } = framingKeys({ ...wide, subject })
    expect(new Set(keys.map(({ x }) => x)).size).toBe(1)
    expect(Math.abs(shownAt(700, keys[0]!.x))).toBeLessThan(20)
  })

  // Both places can be centred, at about 818 and -960, so neither side is bent by the limits. The
  // hold on frame 49 keeps the old place until frame 50 instead of gliding to the new one.
  it('jumps at a cut instead of panning across it', () => {
    const subject = frames(120).map((frame) => ({ frame, x: frame < 50 ? 500 : 1500, y: 500 }))
    const { keys } = framingKeys({ ...wide, subject, cuts: [50] })
    expect(keys.map(({ frame, easing }) => [frame, easing])).toEqual([
      [0, undefined],
      [49, 'hold'],
      [50, undefined],
      [119, undefined],
    ])
    expect(shownAt(500, keys[1]!.x)).toBeCloseTo(0, 0)
    expect(shownAt(1500, keys[2]!.x)).toBeCloseTo(0, 0)
  })

  it('covers the canvas with what lies between bars', () => {
    // Read at 320 × 180, a sixth of the source: 22 rows become 132 and 23 become 138, which leaves
    // 1080 - 270 = 810. The odd reading of 60 in between must not change that.
    const bars = { width: 320, height: 180, top: 22, bottom: 23, left: 0, right: 0 }
    const picture = detectPictureBars([bars, { ...bars, top: 60 }, bars], wide.source)!
    expect(picture).toEqual({ x: 0, y: 132, width: 1920, height: 810 })
    // The slice keeps the two readings with a top of 90. They would leave only 67 of 180 rows, and
    // the answer is null.
    expect(
      detectPictureBars([{ ...bars, top: 90 }, { ...bars, top: 90 }, bars].slice(0, 2), wide.source),
    ).toBeNull()
    // A zoom below 1 must not uncover the canvas. The picture's 810 rows fill its height exactly,
    // so there is no room to move up or down.
    const { scale, bounds } = framingGeometry({ ...wide, picture, zoom: 0.5 })
    expect(scale).toBeCloseTo(1920 / 810)
    expect(bounds.minY).toBeCloseTo(bounds.maxY)
  })
})

it('simplifies a path but keeps its pace', () => {
  const steady = frames(11).map((frame) => ({ x: frame, y: 0 }))
  expect(simplifyPath(steady, 0.5)).toEqual([0, 10])
  // This path lies on the same straight line but waits until frame 5. An even pace would be at 5
  // there while the point is still at 0, so the index has to stay.
  const hurried = steady.map(({ x }) => ({ x: x < 5 ? 0 : 2 * (x - 5), y: 0 }))
  expect(simplifyPath(hurried, 0.5)).toEqual([0, 5, 10])
  // Past the start the path is mirrored to -1, -2 and so on, which cancels 1, 2 and so on. Without
  // that the first point would be drawn inwards.
  expect(gaussianSmoothPath(steady, 2)[0]!.x).toBeCloseTo(0)
})

it('frames a shot on its most lasting face, else on what stands out', () => {
  const face = (frame: number, x: number) => ({ frame, boxes: [{ x, y: 100, width: 60, height: 80 }] })
  // One read in twenty has its face far off at 900; it is left out, hence 19 samples.
  const reads = frames(20).map((frame) => face(frame, frame === 3 ? 900 : 200))
  expect(shotSubject(reads, 30)).toMatchObject({ on: 'face', samples: { length: 19 } })
  const salient = { x: 300, y: 90, width: 10, height: 10 }
  expect(shotSubject([{ frame: 0, boxes: [], salient }], 30)).toMatchObject({ on: 'salient' })
  expect(shotSubject([], 30)).toEqual({ on: 'centre', samples: [] })
})

describe('cursor zoom', () => {
  const track = (clicks: number[]): CursorTrack => ({
    width: 640,
    height: 360,
    clicks,
    samples: frames(300).map((frame) => ({ frame, x: 600, y: 180, seen: true })),
  })
  const input = (clicks: number[]): CursorZoomInput => ({
    track: track(clicks),
    sourceFrames: frames(300),
    fps: 30,
    box: { x: 10, y: 0, width: 1080, height: 608 },
    picture: { x: 0, y: 0, width: 1, height: 1 },
  })

  // At 30 frames a second the zoom takes the 15 frames before the click, stays for 45 after it and
  // needs 15 to go back: 85, 100, 145, 160.
  it('is close when the click lands, and goes back after a quiet spell', () => {
    const { scale, position, zooms } = cursorZoomKeys(input([100]))
    expect(zooms).toEqual([[85, 160]])
    expect(scale.map(({ frame, value }) => [frame, value])).toEqual([
      [0, 1],
      [85, 1],
      [100, 2],
      [145, 2],
      [160, 1],
    ])
    // Centring the cursor at double size would take a shift of 945, but only 540 is free before
    // the edge shows. The box's own offset of 10 is added to it.
    expect(position.find(({ frame }) => frame === 100)).toMatchObject({ x: 10 - 540, y: 0 })
    expect(position.at(-1)).toMatchObject({ frame: 160, x: 10, y: 0 })
  })

  it('begins and ends close where the clicks lie at the edges', () => {
    const { scale } = cursorZoomKeys(input([5, 295]))
    expect(scale.map(({ frame }) => frame)).toEqual([15, 50, 65, 280, 295])
  })

  it('shows everything without a click, and never an edge', () => {
    expect(cursorZoomKeys(input([]))).toMatchObject({ scale: [{ frame: 0, value: 1 }], zooms: [] })
    expect(Math.max(...cursorPans(input([]), 2).map(({ x }) => Math.abs(x)))).toBeCloseTo(540)
  })
})
