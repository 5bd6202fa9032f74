/*
 * Checks the trackers on made-up films, where the true place of the target is known for each
 * frame. A film is one speckled scene seen through a mapping that leads from a place in the
 * picture back to a place in the scene, so each mapping is the inverse of the motion it shows. The
 * cases cover points, boxes and planes that move, then cuts, plain walls and the picture's edge,
 * and last the robust fit among wrong pairs.
 */
import { describe, expect, it } from 'vitest'
import type { Point } from '@/base/geometry'
import { pyramidOf, speckledScene } from './film-fixture'
import { fitHomography, moveByHomography, ransacSimilarity } from './motion-models'
import { trackPointLK } from './point-tracking'
import { createRegionTracker, type TrackedRegion, type TrackTarget } from './region-trackers'

const scene = speckledScene(7)
const FRAMES = 40

/** Follows the target through a film whose scene moves; answers where it was seen, up to where it was lost. */
function follow(target: TrackTarget, sceneAt: (frame: number) => (place: Point) => Point): TrackedRegion[] {
  // Frame 0 only sets the tracker up, so a target that is never lost gives FRAMES − 1 regions, and
  // the region at index 0 belongs to frame 1.
  const track = createRegionTracker(target, pyramidOf(scene, sceneAt(0)))
  const regions: TrackedRegion[] = []
  for (let frame = 1; frame < FRAMES; frame++) {
    const region = track(pyramidOf(scene, sceneAt(frame)))
    if (!region) break
    regions.push(region)
  }
  return regions
}

describe('region trackers', () => {
  it('follows a point that wanders, within half a pixel', () => {
    const path = (frame: number) => ({ x: 40 * Math.sin(frame / 9), y: 1.3 * frame * Math.cos(frame / 20) })
    // Subtracting the path moves the scene along it: what lay at 70 appears at 70 + path.x.
    const regions = follow({ kind: 'point', x: 70, y: 50 }, (frame) => ({ x, y }) => ({
      x: x - path(frame).x,
      y: y - path(frame).y,
    }))
    expect(regions).toHaveLength(FRAMES - 1)
    const misses = regions.map(({ x, y }, index) => {
      const { x: right, y: down } = path(index + 1)
      return Math.hypot(x - 70 - right, y - 50 - down)
    })
    expect(Math.max(...misses)).toBeLessThan(0.5)
  })

  it('follows a box that comes nearer, with its size', () => {
    // By frame 39 the box is 1.39 times its size and its middle has gone 19.5 px to the right.
    const scaleAt = (frame: number) => 1 + frame / 100
    const regions = follow(
      { kind: 'object', x: 80, y: 60, width: 40, height: 30 },
      (frame) =>
        ({ x, y }) => ({
          x: 80 + (x - 80 - frame / 2) / scaleAt(frame),
          y: 60 + (y - 60) / scaleAt(frame),
        }),
    )
    const last = regions.at(-1)!
    expect(regions).toHaveLength(FRAMES - 1)
    expect(Math.hypot(last.x - 80 - (FRAMES - 1) / 2, last.y - 60)).toBeLessThan(1)
    // One digit means within 0.05 of the true scale.
    expect(last.width! / 40).toBeCloseTo(scaleAt(FRAMES - 1), 1)
  })

  it('keeps the corners of a sign that leans away', () => {
    const corners = [
      { x: 50, y: 35 },
      { x: 110, y: 35 },
      { x: 110, y: 85 },
      { x: 50, y: 85 },
    ]
    // The right edge shrinks while the left keeps its length: by frame 39 it has gone from 50 px
    // to 30.5. No similarity can do that, so the plane tracker's homography is put to use.
    const leaning = (frame: number) =>
      corners.map(({ x, y }, index) => ({
        x: x + frame / 3,
        y: y + (index === 1 ? frame / 4 : index === 2 ? -frame / 4 : 0),
      }))
    const target: TrackTarget = {
      kind: 'plane',
      corners: [
        [50, 35],
        [110, 35],
        [110, 85],
        [50, 85],
      ],
    }
    const regions = follow(target, (frame) => {
      // Fitted from the leaning corners to the upright ones, since the film needs the way back
      // into the scene.
      const back = fitHomography(leaning(frame), corners)!
      return (place) => moveByHomography(back, place)
    })
    expect(regions).toHaveLength(FRAMES - 1)
    const misses = regions.flatMap((region, index) =>
      leaning(index + 1).map(({ x, y }, at) =>
        Math.hypot(region.corners![at]![0] - x, region.corners![at]![1] - y),
      ),
    )
    expect(Math.max(...misses)).toBeLessThan(1)
  })

  const targets: TrackTarget[] = [
    { kind: 'point', x: 70, y: 50 },
    { kind: 'object', x: 80, y: 60, width: 50, height: 40 },
    {
      kind: 'plane',
      corners: [
        [50, 35],
        [110, 35],
        [110, 85],
        [50, 85],
      ],
    },
  ]
  it.each(targets)('loses a $kind at a cut', (target) => {
    const other = speckledScene(8)
    const track = createRegionTracker(target, pyramidOf(scene))
    // A move of one pixel is followed first, so that the loss below comes from the cut and not
    // from a tracker that never worked.
    expect(track(pyramidOf(scene, ({ x, y }) => ({ x: x - 1, y })))).not.toBeNull()
    expect(track(pyramidOf(other))).toBeNull()
  })

  it.each(targets)('finds nothing to follow on a plain wall for a $kind', (target) => {
    // Without any change of grey there is no feature to hold on to, even though the picture stays
    // the same.
    const wall = pyramidOf(() => 128)
    expect(createRegionTracker(target, wall)(wall)).toBeNull()
  })
})

it('loses a point that leaves the picture', () => {
  // Adding 12 moves the scene to the left: the point at 8 would land at −4, outside, while the one
  // at 90 lands at 78.
  const moved = pyramidOf(scene, ({ x, y }) => ({ x: x + 12, y }))
  expect(trackPointLK(pyramidOf(scene), moved, { x: 8, y: 60 }).found).toBe(false)
  expect(trackPointLK(pyramidOf(scene), moved, { x: 90, y: 60 }).point.x).toBeCloseTo(78, 1)
})

it('finds the move of most points among strays', () => {
  const from = Array.from({ length: 30 }, (_, index) => ({ x: (index * 37) % 100, y: (index * 53) % 90 }))
  // Every third pair swaps x and y instead of moving, which leaves 10 strays against 20 pairs that
  // move by (4, −2).
  const to = from.map(({ x, y }, index) => (index % 3 === 0 ? { x: y, y: x } : { x: x + 4, y: y - 2 }))
  const fit = ransacSimilarity(from, to, 1.5)!
  expect(fit.model.tx).toBeCloseTo(4)
  expect(fit.model.ty).toBeCloseTo(-2)
  // At least, not exactly, 20: a stray may happen to land within the threshold.
  expect(fit.inliers.length).toBeGreaterThanOrEqual(20)
})
