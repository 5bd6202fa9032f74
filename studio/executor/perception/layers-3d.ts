/*
 * Finds the quad that a 3D layer, or a flat layer attached to one, covers in the picture. The
 * scene is evaluated for the view and frame, the layer's corners are taken from it, and the camera
 * projects them.
 */
import { cornersOfRect, type Point, type Quad } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import { layerQuad, projectBoundsThroughCamera } from '@/render/frame/layer-bounds'
import { projectPoint } from '@/scene3d/math/projection'
import { evaluateScene3d, hostOfFlatLayer, mapThroughHost } from '@/scene3d/placement/scene-at-frame'
import type { ReviewTimeline } from '../records'
import { evaluateFrame } from './frame-evaluation'

type Scene = ReturnType<typeof evaluateScene3d>

export interface Place3D {
  quad: Quad
  projected: { behindCamera: boolean; nearClipped: boolean }
}

/**
 * Keeps one scene per view, that of the last frame asked for, so layers of the same frame share
 * it. The key is the view object itself: changing a view in place would still return the old scene
 * for that frame.
 */
const scenes = new WeakMap<ReviewTimeline, { frame: number; scene: Scene }>()

/** Where the camera sees a 3D layer, or a flat one that hangs on one; nothing for other layers. */
export function placeIn3D(item: TimelineItem, view: ReviewTimeline, frame: number): Place3D | undefined {
  if (!view.items.some((other) => other.threeD)) return undefined
  const scene = sceneAt(view, frame)
  const host = hostOfFlatLayer(scene, item)
  if (!item.threeD && !host) return undefined
  const { canvas, transformOf } = evaluateFrame(view, frame)
  const quadOf = (layer: TimelineItem) => layerQuad(layer, transformOf(layer), canvas)
  // A flat layer has no corners of its own in the scene, so its flat position relative to the host
  // is carried over to the host's corners.
  const corners = host ? mapThroughHost(quadOf(item), quadOf(host), scene.corners(host)) : scene.corners(item)
  const { bounds, behindCamera, nearClipped } = projectBoundsThroughCamera(scene.camera, corners)
  const seen: readonly Point[] = corners.flatMap((corner) => {
    const point = projectPoint(scene.camera, corner)
    return point ? [{ x: point[0], y: point[1] }] : []
  })
  // Four projected corners keep the true perspective shape. If one is lost, the bounding rectangle
  // takes over, or an empty one at the origin when there are no bounds.
  return {
    quad: seen.length === 4 ? (seen as Quad) : cornersOfRect(bounds ?? { x: 0, y: 0, width: 0, height: 0 }),
    projected: { behindCamera, nearClipped },
  }
}

function sceneAt(view: ReviewTimeline, frame: number): Scene {
  const known = scenes.get(view)
  if (known?.frame === frame) return known.scene
  const scene = evaluateScene3d(view, frame)
  scenes.set(view, { frame, scene })
  return scene
}
