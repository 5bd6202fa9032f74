/*
 * Works out where a 3D layer stands at a frame and then draws it, either onto a canvas or into a
 * scene capture. The placement comes first: it takes the matrix and camera from the shared scene
 * when that handles the layer, and otherwise builds them from the layer's own values and a default
 * camera. Its result carries a project function bound to that same matrix and camera, so the
 * drawing step need not know which route was taken. Drawing then prefers a plain canvas transform
 * and falls back to a raster warped into the projected corners. The motion check at the end stands
 * apart and compares two flat transforms.
 */
import type { RenderSpan } from '@/animation/records'
import { radians } from '@/animation/values/box-matrix'
import { DEFAULT_LAYER_3D, evaluateLayer3D, type Layer3D } from '@/animation/values/evaluate-item'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import type { Canvas2D } from '@/base/canvas-pool'
import { cornersOfRect } from '@/base/geometry'
import type { EffectEntry, ItemTransform, TimelineItem } from '@/document/records'
import { isCornerPinActive } from '@/document/values/corner-pin'
import { outputScale } from '@/document/values/output-scale'
import { awaitVideoReadiness } from '@/media/frames/video-readiness'
import { defaultCamera } from '../math/layer-model'
import type { ItemDrawRequest, Layer3DPlacement, SceneDrawContext, SceneLayerDrawing } from '../records'
import { is3DByType } from './layer-lookups'
import { layerPlane, placePlane, projectPlane, quadAffine } from './layer-plane'

export { orderLayersByDepth } from './depth-order'

/** px that a plane may move before it is worth another drawing, as the next in opacity. */
const MOVED_PX = 0.25
/**
 * One step of an 8-bit channel, about 0.0039: going from 0.5 to 0.503 doesn't count, going to 0.51
 * does.
 */
const MOVED_OPACITY = 1 / 255

/** Where a 3D layer stands and how it maps onto the canvas; null for a flat one. */
export function resolveLayer3DPlacement({
  item,
  transform,
  frame,
  rctx,
  renderSpan,
  options,
}: {
  item: TimelineItem
  transform: ItemTransform
  frame: number
  rctx: SceneDrawContext
  renderSpan?: RenderSpan
  options?: { layerEffects?: readonly EffectEntry[] }
}): Layer3DPlacement | null {
  if (!item.threeD && !is3DByType(item)) return null
  const plane = layerPlane(item, transform, rctx)
  const scene = rctx.scene3d?.at(frame)
  // The scene wins unless it leaves the layer to the legacy projection; then the layer is placed
  // alone under the default camera below.
  if (scene && !scene.usesLegacyProjection(item)) {
    const placement = scene.placementWith(item, plane)
    const { camera } = scene
    return { plane, placement, camera, project: (points) => projectPlane(points, placement, camera) }
  }
  const values = layer3DTransformAt(item, frame, rctx, renderSpan)
  // The scene takes flat layers as well, and effects stay on the layer while it swings through the picture plane.
  if (!values && !rctx.scene3dCapture && !options?.layerEffects?.length) return null
  // Null values can still get here, for a capture or for effects, so the defaults stand in for
  // them.
  const placement = placePlane(plane, values ?? DEFAULT_LAYER_3D)
  const camera = defaultCamera(rctx.canvasSettings)
  return { plane, placement, camera, project: (points) => projectPlane(points, placement, camera) }
}

/** In px of the surface; null when the layer lies in the picture plane. */
function layer3DTransformAt(
  item: TimelineItem,
  frame: number,
  { canvasSettings: canvas }: SceneDrawContext,
  renderSpan?: RenderSpan,
): Layer3D | null {
  // A render span replaces the item's own start: at frame 100, a start of 90 gives local frame 10.
  // The expression context below still gets the timeline frame.
  const localFrame = frame - (renderSpan?.from ?? item.from)
  const values = evaluateLayer3D(item, localFrame, expressionContextForFrame(canvas, frame))
  if (Object.values(values).every((value) => value === 0)) return null
  // Only the two depths are lengths to be scaled here: at a uniform scale of 0.5 a z of 200
  // becomes 100, while the other values pass through.
  const { uniform } = outputScale(canvas)
  return { ...values, z: values.z * uniform, anchorZ: values.anchorZ * uniform }
}

/** Draws the layer through its projected corners, or hands it to the scene that is being captured. */
export async function drawLayer3DPlane(
  target: Canvas2D,
  request: ItemDrawRequest,
  placement: Layer3DPlacement,
): Promise<void> {
  const { item, transform, rctx } = request
  const { plane, project } = placement
  const drawing = rctx.layerDrawing
  if (!drawing || plane.width <= 0 || plane.height <= 0) return
  // This comes before projecting, so a layer that the placement's own camera can't see still
  // reaches the capture, and nothing is painted on the target.
  if (rctx.scene3dCapture) {
    await captureLayerPlane(request, placement, drawing)
    return
  }
  const { left, top, width, height } = plane
  const quad = project(cornersOfRect({ x: 0, y: 0, width, height }))
  // One corner at or behind the camera is enough to skip the whole layer; it isn't clipped here.
  if (!quad) return
  const isPlain = !request.isMasked && !isCornerPinActive(item.cornerPin) && !drawing.needsOwnRaster(request)
  // The quad was projected from px counted from the plane's corner, but the content is drawn at
  // left and top, so the affine takes the offset rectangle. With left 850, width 100 and a level
  // top edge from 950 to 1150, a is 2 and e is 950 - 2 * 850 = -750, which takes 850 to 950.
  const affine = isPlain && quadAffine({ x: left, y: top, width, height }, quad)
  if (affine) {
    target.save()
    try {
      target.globalAlpha *= transform.opacity
      target.transform(affine.a, affine.b, affine.c, affine.d, affine.e, affine.f)
      // Clipping after the transform keeps the radius in px of the layer, so the rounding turns
      // and stretches with the plane.
      if (transform.cornerRadius && transform.cornerRadius > 0) {
        target.beginPath()
        target.roundRect(left, top, width, height, transform.cornerRadius)
        target.clip()
      }
      await request.renderContent(target)
    } finally {
      target.restore()
    }
    return
  }
  if (item.type === 'video') await awaitVideoReadiness(item, rctx)
  const raster = await drawing.rasterForPlane(request, plane, quad)
  // The raster names its own corners in px of the plane, so they are projected afresh instead of
  // reusing the quad, and this may again give null.
  const corners = raster && project(raster.corners)
  if (corners) drawing.drawIntoQuad(target, raster.source, corners, raster.warp, transform.opacity)
}

/**
 * Passes null instead of a quad and hands over unprojected corners with the matrix, which leaves
 * projecting to whoever receives the capture.
 */
async function captureLayerPlane(
  request: ItemDrawRequest,
  { plane, placement }: Layer3DPlacement,
  drawing: SceneLayerDrawing,
): Promise<void> {
  const { item, transform, rctx } = request
  if (item.type === 'video') await awaitVideoReadiness(item, rctx)
  const raster = await drawing.rasterForPlane(request, plane, null)
  if (!raster) return
  const { source: surface, corners } = raster
  rctx.scene3dCapture?.({ item, surface, placement, corners, opacity: transform.opacity })
}

/** Whether two moments of a layer look different enough for motion blur. */
export function planeMovedBeyondTolerance(a: ItemTransform, b: ItemTransform): boolean {
  // Turns a rotation into px travelled at half the longest side. For a 200 px layer the radius is
  // 100, so 0.1 degrees moves 0.17 px and is ignored, while 0.2 degrees moves 0.35 px and counts.
  const radius = Math.max(a.width, a.height, b.width, b.height) / 2
  const moved = [
    a.x - b.x,
    a.y - b.y,
    a.width - b.width,
    a.height - b.height,
    (a.anchorX ?? 0) - (b.anchorX ?? 0),
    (a.anchorY ?? 0) - (b.anchorY ?? 0),
    radians(a.rotation - b.rotation) * radius,
  ]
  // Each distance is held against the limit alone, not summed: 0.2 px in x together with 0.2 px in
  // y doesn't count as moved.
  const isMoved = moved.some((distance) => Math.abs(distance) > MOVED_PX)
  return isMoved || Math.abs(a.opacity - b.opacity) > MOVED_OPACITY
}
