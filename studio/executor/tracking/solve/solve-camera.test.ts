/*
 * Films an invented room along a known path and checks what `solveCamera` makes of it. `filmRoom`
 * projects random points through a `Path` into feature tracks, with noise and a few features that
 * drift, and the solver gets those tracks, the picture's size and in some cases the lens. The seed
 * is fixed, so the same arguments give the same tracks.
 */
import { describe, expect, it } from 'vitest'
import type { Vector3 } from '@/base/matrix4'
import { seededRandom } from '@/base/seeded-random'
import { length3, subtract3 } from '@/scene3d/math/vectors'
import { type FeatureTrack, solveCamera } from './solve-camera'
import { centreOf, intoView, rotationOf, type View } from './view'

const SIZE = { width: 640, height: 360 }
const FRAMES = 60
const FOCAL = 560
const pause = async () => {}

type Path = (share: number) => View

/** Upright at first, then turned to the right and down. */
function lookFrom(place: Vector3, turn = 0, tilt = 0): View {
  const rotation = rotationOf(tilt, turn, 0)
  const [x, y, z] = intoView({ rotation, translation: [0, 0, 0] }, place)
  // A view maps world to camera, so the negated, turned place brings `place` itself to the
  // camera's origin.
  return { rotation, translation: [-x, -y, -z] }
}

const travel: Path = (share) => lookFrom([3 * share, -0.4 * share, 1.2 * share], 0.35 * share, 0.08 * share)

/** Features of a room as the camera shows them: not quite in their place, and some on things that move. */
function filmRoom(pathAt: Path, { focal = FOCAL, frames = FRAMES } = {}): FeatureTrack[] {
  const random = seededRandom(3)
  // Three draws summed cluster around 0 and stay within 0.75 px either way.
  const noise = () => 0.5 * (random() + random() + random() - 1.5)
  return Array.from({ length: 420 }, (_, id) => {
    const point: Vector3 = [random() * 16 - 8, random() * 6 - 3, 4 + random() * 9]
    // One feature in twenty slides 0.6 px a frame, 35.4 px by frame 59, against what the camera's
    // motion explains.
    const drift = id % 20 === 0 ? 0.6 : 0
    const track: FeatureTrack = { id, frames: [], points: [] }
    for (let frame = 0; frame < frames; frame++) {
      // Divides by `FRAMES`, not `frames`: a film of two frames covers just the first 1/59 of the
      // path.
      const [right, down, ahead] = intoView(pathAt(frame / (FRAMES - 1)), point)
      // Takes off the half pixel that `observe` adds back.
      const x = (focal * right) / ahead + SIZE.width / 2 - 0.5 + noise() + drift * frame
      const y = (focal * down) / ahead + SIZE.height / 2 - 0.5 + noise()
      // A track ends for good once it leaves the picture, so its frames run unbroken from 0.
      if (x < 0 || y < 0 || x > SIZE.width || y > SIZE.height) break
      track.frames.push(frame)
      track.points.push({ x, y })
    }
    return track
  }).filter((track) => track.frames.length > 1)
}

it.each([420, 560, 900])('finds a lens of %i px, the path and the room', async (focal) => {
  const solved = await solveCamera(filmRoom(travel, { focal }), SIZE, { pause })
  expect(Math.abs(solved.focal / focal - 1)).toBeLessThan(0.03)
  expect(solved.error).toBeLessThan(0.5)
  expect(solved.poses.map(({ frame }) => frame)).toEqual(Array.from({ length: FRAMES }, (_, frame) => frame))
  const centres = solved.poses.map(centreOf)
  // Pictures don't tell the size of the world, so the solved path is stretched until its last
  // centre lies as far from the origin as the true one.
  const scale = length3(centreOf(travel(1))) / length3(centres.at(-1)!)
  for (const [frame, centre] of centres.entries()) {
    const miss = subtract3(
      centre.map((value) => value * scale) as unknown as Vector3,
      centreOf(travel(frame / 59)),
    )
    expect(length3(miss)).toBeLessThan(0.1)
  }
})

it('keeps a lens that is known', async () => {
  expect((await solveCamera(filmRoom(travel), SIZE, { focal: 570, pause })).focal).toBe(570)
})

it('ends where too little of the room is seen on', async () => {
  const tracks = filmRoom(travel).map((track): FeatureTrack => {
    // At most five features, ids 1, 91, 181, 271 and 361, go on past frame 39.
    if (track.id % 90 === 1) return track
    return { ...track, frames: track.frames.slice(0, 40), points: track.points.slice(0, 40) }
  })
  const { poses, lostAt } = await solveCamera(tracks, SIZE, { pause })
  expect(lostAt).toBe(40)
  expect(poses.at(-1)!.frame).toBe(39)
})

describe('refuses', () => {
  it.each<[string, Path, number, string]>([
    ['two frames', travel, 2, 'Too few frames with features to solve a camera.'],
    ['a camera that stands', () => lookFrom([0, 0, 0]), FRAMES, 'The camera barely moves'],
    ['one that only turns', (share) => lookFrom([0, 0, 0], share / 2), FRAMES, 'No depth to solve'],
  ])('%s', async (_, path, frames, message) => {
    // A free lens and a known one take different branches in the solver, and both have to refuse.
    for (const focal of [undefined, FOCAL]) {
      await expect(solveCamera(filmRoom(path, { frames }), SIZE, { focal, pause })).rejects.toThrow(message)
    }
  })
})

it('stops when it is no longer wanted', async () => {
  const giveUp = async () => {
    throw new Error('Cancelled.')
  }
  await expect(solveCamera(filmRoom(travel), SIZE, { pause: giveUp })).rejects.toThrow('Cancelled.')
})
