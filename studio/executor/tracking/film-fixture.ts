import type { Point } from '@/base/geometry'
import { seededRandom } from '@/base/seeded-random'
import { buildPyramid, type GreyPicture, type Pyramid } from './grey-picture'

/** Grey at any place of an endless scene. */
export type Scene = (x: number, y: number) => number

/** For tests: soft spots in no order, another scene for each seed. */
export function speckledScene(seed: number): Scene {
  const random = seededRandom(seed)
  const side = 64
  const grid = Float32Array.from({ length: side * side }, () => random())
  const at = (column: number, row: number) => grid[(row & (side - 1)) * side + (column & (side - 1))]!
  const spots = (x: number, y: number) => {
    const [column, row] = [Math.floor(x), Math.floor(y)]
    const ease = (share: number) => share * share * (3 - 2 * share)
    const [right, down] = [ease(x - column), ease(y - row)]
    const above = at(column, row) * (1 - right) + at(column + 1, row) * right
    const below = at(column, row + 1) * (1 - right) + at(column + 1, row + 1) * right
    return above * (1 - down) + below * down
  }
  return (x, y) => 150 * spots(x / 7, y / 7) + 100 * spots(x / 19 + 20, y / 19 + 40)
}

/** For tests: a picture of the scene; `sceneAt` says what shows at a place of the picture. */
export function takePicture(
  scene: Scene,
  sceneAt: (place: Point) => Point = (place) => place,
  { width, height } = { width: 160, height: 120 },
): GreyPicture {
  const values = Float32Array.from({ length: width * height }, (_, pixel) => {
    const { x, y } = sceneAt({ x: pixel % width, y: Math.floor(pixel / width) })
    return scene(x, y)
  })
  return { width, height, values }
}

export function pyramidOf(...picture: Parameters<typeof takePicture>): Pyramid {
  return buildPyramid(takePicture(...picture))
}
