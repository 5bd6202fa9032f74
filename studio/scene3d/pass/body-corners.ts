/*
 * Collects the corners of what a scene shows, one list for each body, by taking local corners
 * through the placement matrices.
 */
import { multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import { placedCorners } from '../math/vectors'
import type { SceneSnapshot } from './records'

/** Of each plane, model and part of a solid, in the scene. */
export function bodyCorners({
  planes,
  models,
  solids,
}: Pick<SceneSnapshot, 'planes' | 'models' | 'solids'>): Vector3[][] {
  // Planes lie at z 0. Models start at 0 across and down but are centred in depth, so a depth of
  // 40 runs from -20 to 20.
  return [
    ...planes.map(({ placement, corners }) => corners.map(({ x, y }) => placePoint4(placement, [x, y, 0]))),
    ...models.map(({ placement, size: { width, height, depth } }) =>
      placedCorners(placement, [0, 0, width, height], [-depth / 2, depth / 2]),
    ),
    ...solids.flatMap(({ placement, parts }) =>
      parts.map(({ matrix, mesh }) => {
        // The part's matrix applies before the placement of its solid.
        const { min, max } = mesh.bounds
        return placedCorners(multiply4(placement, matrix), [min[0], min[1], max[0], max[1]], [min[2], max[2]])
      }),
    ),
  ]
}
