/*
 * Translates between a 3D layer's stored position and the place where its anchor appears through a
 * camera. Both ways evaluate the live timeline at the asked frame and go through the layer's value
 * space. Drawing can use keys that are still being tried out, while dragging reckons from those in
 * the document.
 */
import { placePoint4, type Vector3 } from '@/base/matrix4'
import { liveTimeline } from '@/document/core/open-timeline'
import type { ItemKeyframes } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { projectPoint } from '@/scene3d/math/projection'
import { add3, subtract3 } from '@/scene3d/math/vectors'
import { evaluateScene3d } from '@/scene3d/placement/scene-at-frame'
import type { CameraRecord } from '@/scene3d/records'
import type { PathSpace } from './motion-path'
import { intoSpace } from './placed-target'
import { cameraAxes, meetPlane, viewRay } from './view-rays'

/** Of 3D layers: their anchor, seen through a camera. What is dragged stays as far from it. */
export function scenePathSpace(camera: CameraRecord): PathSpace {
  return {
    placeAt({ item, itemKeyframes }, frame, way) {
      const scene = sceneAt(frame, itemKeyframes)
      const place = scene.positionInWorld(item.id)
      const space = scene.valueSpace(item.id)
      // Subtracting the placed origin removes the shift within the matrix, so only its turning and
      // scaling act on the way.
      const offset: Vector3 = way
        ? subtract3(placePoint4(space, [way.x, way.y, way.z ?? 0]), placePoint4(space, [0, 0, 0]))
        : [0, 0, 0]
      const shown = projectPoint(camera, add3(place, offset))
      return shown && { x: shown[0], y: shown[1] }
    },
    storedPlace(item, { frame, x, y }, way, current) {
      const scene = sceneAt(frame)
      const place = scene.positionInWorld(item.id)
      // The plane goes through the anchor and takes the camera's third axis as its normal. If the
      // ray misses it, the layer doesn't move.
      const moved = meetPlane(viewRay(camera, { x: x + way.x, y: y + way.y }), place, cameraAxes(camera)[2])
      const [dx, dy, dz] = intoSpace(scene.valueSpace(item.id), moved ? subtract3(moved, place) : [0, 0, 0])
      return { x: current.x + dx, y: current.y + dy, z: (current.z ?? 0) + dz }
    },
  }
}

function sceneAt(frame: number, own?: ItemKeyframes) {
  const timeline = liveTimeline()
  // Swaps the keys of one item in a copied list; an item without a container there gets none.
  const keyframes = own
    ? timeline.keyframes.map((container) => (container.itemId === own.itemId ? own : container))
    : timeline.keyframes
  return evaluateScene3d({ ...timeline, ...openTimelineCanvas(), keyframes }, frame)
}
