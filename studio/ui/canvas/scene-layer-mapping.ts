/*
 * Converts between fractions of a layer's box and overlay px. `toScreen` places and projects a
 * point, while `toLayer` sends a view ray back onto the layer's plane. Placement and size are read
 * once, so a changed scene needs a new mapping.
 */
import { invert4, placePoint4 } from '@/base/matrix4'
import type { TimelineItem } from '@/document/records'
import { projectPoint } from '@/scene3d/math/projection'
import type { GizmoScene } from './gizmo-scene'
import type { LayerMapping } from './layer-mapping'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { axesOf, meetPlane, viewRay } from './view-rays'

/** Between the box of a 3D layer and the overlay; what can't be mapped is at the corner. */
export function sceneLayerMapping(
  { scene, camera }: GizmoScene,
  item: TimelineItem,
  view: OverlayView,
): LayerMapping {
  const placement = scene.placementOf(item)
  const { width, height } = scene.boxSize(item.id)
  const scale = overlayViewScale(view)
  const back = invert4(placement)
  return {
    toScreen([u, v]) {
      const shown = projectPoint(camera, placePoint4(placement, [u * width, v * height, 0]))
      return shown ? { x: shown[0] * scale, y: shown[1] * scale } : { x: 0, y: 0 }
    },
    toLayer({ x, y }) {
      const corner = placePoint4(placement, [0, 0, 0])
      // The third axis of the placement is the plane's normal.
      const met = meetPlane(viewRay(camera, { x: x / scale, y: y / scale }), corner, axesOf(placement)[2])
      if (!met || !back) return [0, 0]
      const [left, top] = placePoint4(back, met)
      // Keeps a box without width or height from dividing by zero.
      return [left / Math.max(1, width), top / Math.max(1, height)]
    },
  }
}
