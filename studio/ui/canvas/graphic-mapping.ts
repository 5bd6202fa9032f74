import type { Point } from '@/base/geometry'
import type { GraphicItem, ItemTransform } from '@/document/records'
import { computeCroppedPlacement } from '@/document/values/crop'
import { layerBoxMapping } from './layer-mapping'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

/** Between px of a graphic's scene and px of the canvas. */
export interface GraphicMapping {
  toCanvas(place: Point): Point
  toScene(point: Point): Point
  /** Canvas px for a px of the scene. */
  scale: number
}

/** The scene lies in its layer's box as a picture does. */
export function graphicSceneMapping(
  { scene, crop }: GraphicItem,
  transform: ItemTransform,
  view: OverlayView,
): GraphicMapping {
  const { width, height } = transform
  const { mediaRect } = computeCroppedPlacement(scene.width, scene.height, width, height, crop)
  const scale = mediaRect.width / Math.max(1, scene.width)
  const box = layerBoxMapping(transform, view)
  const viewScale = overlayViewScale(view)
  return {
    scale,
    toCanvas({ x, y }) {
      const place = box.toScreen([(mediaRect.x + x * scale) / width, (mediaRect.y + y * scale) / height])
      return { x: place.x / viewScale, y: place.y / viewScale }
    },
    toScene({ x, y }) {
      const [u, v] = box.toLayer({ x: x * viewScale, y: y * viewScale })
      return { x: (u * width - mediaRect.x) / scale, y: (v * height - mediaRect.y) / scale }
    },
  }
}
