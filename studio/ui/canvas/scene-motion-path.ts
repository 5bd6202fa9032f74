/*
 * Gives a motion path its points for 3D layers and turns drags on the canvas back into stored
 * values. Both directions evaluate the scene at the frame in question, then go through the given
 * camera.
 */
import { placePoint4, type Vector3 } from '@/base/matrix4'
import { liveTimeline } from '@/document/core/open-timeline'
import type { ItemKeyframes, VectorValue } from '@/document/records'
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
      const shown = projectPoint(camera, placeInWorld(sceneAt(frame, itemKeyframes), item.id, way))
      return shown && { x: shown[0], y: shown[1] }
    },
    storedWay(item, { frame }, way, tangent) {
      const scene = sceneAt(frame)
      const place = placeInWorld(scene, item.id, tangent)
      const shown = projectPoint(camera, place)
      // The drag is added on the canvas and sent back as a ray. It meets a plane through the old
      // place that faces the camera, so the depth stays the same. Without a hit the move is zero.
      const aim = shown && viewRay(camera, { x: shown[0] + way.x, y: shown[1] + way.y })
      const moved = aim && meetPlane(aim, place, cameraAxes(camera)[2])
      const [x, y, z] = intoSpace(scene.valueSpace(item.id), moved ? subtract3(moved, place) : [0, 0, 0])
      return { x, y, z }
    },
  }
}

/** Of the layer's anchor, or so far from it in the layer's own values. */
function placeInWorld(scene: ReturnType<typeof sceneAt>, itemId: string, way?: VectorValue): Vector3 {
  const place = scene.positionInWorld(itemId)
  if (!way) return place
  const space = scene.valueSpace(itemId)
  // Taking off the placed origin leaves only the offset, without the space's own position.
  return add3(place, subtract3(placePoint4(space, [way.x, way.y, way.z ?? 0]), placePoint4(space, [0, 0, 0])))
}

function sceneAt(frame: number, own?: ItemKeyframes) {
  const timeline = liveTimeline()
  // Swaps in the caller's keyframes for this item only; the live timeline isn't changed.
  const keyframes = own
    ? timeline.keyframes.map((container) => (container.itemId === own.itemId ? own : container))
    : timeline.keyframes
  return evaluateScene3d({ ...timeline, ...openTimelineCanvas(), keyframes }, frame)
}
