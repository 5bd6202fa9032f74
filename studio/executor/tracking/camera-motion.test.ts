/*
 * Tests camera tracking on drawn films whose true movement is known: one with soft shapes, one
 * with nothing in it.
 */
import { expect, test } from 'vitest'
import { trackCameraMotion } from './camera-motion'

const SIZE = { width: 320, height: 180 }

/** A film whose camera moves by these steps over a scene. */
function filmOf(moves: readonly { x: number; y: number }[], lightAt: (x: number, y: number) => number) {
  async function* frames() {
    for (const [frame, move] of moves.entries()) {
      const values = Float32Array.from({ length: SIZE.width * SIZE.height }, (_, at) =>
        Math.round(lightAt((at % SIZE.width) + move.x, Math.floor(at / SIZE.width) + move.y)),
      )
      yield { frame, picture: { ...SIZE, values } }
    }
  }
  return { ...SIZE, sourceWidth: SIZE.width, sourceHeight: SIZE.height, frames: frames() }
}

/**
 * Offsets from the scene's origin, not increments. The first is 0, so the path can be compared
 * with them directly.
 */
const shake = [0, 3, -2, 4, 1].map((x, at) => ({ x, y: 2 * (at % 2) }))

test('follows the camera through a dark, soft shot', async () => {
  const soft = (x: number, y: number) =>
    45 + 9 * (Math.sin(x / 9 + 2 * Math.sin(y / 31)) + Math.cos(y / 11 + 2 * Math.sin(x / 37)))
  const { path } = await trackCameraMotion(filmOf(shake, soft), () => {})
  for (const [at, { x, y }] of path.entries()) {
    // A camera that goes right moves the picture left, so path and offset cancel out.
    expect(Math.hypot(x + shake[at]!.x, y + shake[at]!.y)).toBeLessThan(0.2)
  }
})

// An even grey has no corners: all 4 steps are lost, more than the 2 allowed.
test('says where there is nothing to follow', async () => {
  await expect(
    trackCameraMotion(
      filmOf(shake, () => 20),
      () => {},
    ),
  ).rejects.toThrow('too little')
})
