/*
 * Captures what single layers contribute to a 3D scene, at the frame itself and at other times
 * while the shutter is open. Flat layers run through the ordinary layer drawing with hooks in its
 * context, which collect planes. The motion access binds one frame's state and repeats such work
 * for a time that the caller gives: flat layers through the same capture, models and solids
 * through their member builders. All its requests share one context, in which the scene's resolver
 * is already tied to the frame.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { placePoint4, type Vector3 } from '@/base/matrix4'
import type { ItemKeyframes, MotionBlurSettings, TimelineItem } from '@/document/records'
import { isExtrudedSolid } from '../extrusion/solid-notices'
import type { OutlineText } from '../extrusion/solid-parts'
import { placedCorners } from '../math/vectors'
import type { ModelMember, SolidMember, SurfaceMaterial } from '../pass/records'
import { resolveLayer3DPlacement } from '../placement/layer-placement'
import type { Scene3DResolver } from '../placement/scene-resolver'
import type { CapturedPlane, SceneAccess, SceneDrawContext, SceneLayerDrawing } from '../records'
import { materialAt } from './materials'
import { buildModelSceneMember, type MemberRequest, type ModelSources } from './model-member'
import { buildSolidSceneMember } from './solid-member'

/** A frame of a composition, as the renderer draws it. */
export interface SceneFrame {
  frame: number
  rctx: SceneDrawContext
  drawing: SceneLayerDrawing
}

/** The scene at other moments than that of the frame, while the shutter is open. */
export interface SceneMotionAccess {
  settings: MotionBlurSettings | undefined
  sceneAt(time: number): Scene3DResolver
  keyframesOf(itemId: string): ItemKeyframes | undefined
  captureLayerAt(
    item: TimelineItem,
    trackOrder: number,
    time: number,
    surfaces: readonly OffscreenCanvas[],
  ): Promise<CapturedPlane[]>
  surfaceHeldAt(item: TimelineItem, trackOrder: number, time: number): OffscreenCanvas | null
  captureModelAt(item: TimelineItem, trackOrder: number, time: number): Promise<ModelMember | null>
  captureSolidAt(item: TimelineItem, trackOrder: number, time: number): Promise<SolidMember | null>
  materialAt(item: TimelineItem, time: number): SurfaceMaterial
  /** Points of the scene whose travel tells how far the layer moves. */
  cornersAt(item: TimelineItem, trackOrder: number, time: number): Promise<Vector3[]>
}

/** Letters that are followed on the screen. */
const MOST_FOLLOWED = 64

/** Draws a flat layer into the scene instead of onto the canvas; empty when it has nothing to show. */
export async function captureLayerForScene(
  item: TimelineItem,
  trackOrder: number,
  { frame, rctx, drawing }: SceneFrame,
  target: Canvas2D,
  surfaces: readonly OffscreenCanvas[] = [],
): Promise<CapturedPlane[]> {
  const request = drawing.requestAt(item, trackOrder, frame)
  const planes: CapturedPlane[] = []
  // A copy, because the drawing takes surfaces off its front one by one, while the caller still
  // owns the list.
  const held = [...surfaces]
  const magnification = held.length > 0 ? drawing.shutterMagnification(item, held) : 0
  await drawing.drawLayer(target, item, request, {
    ...rctx,
    // Planes come out in the order in which the drawing hands them over.
    scene3dCapture: (plane) => planes.push(plane),
    scene3dSurfaceFor: held.length > 0 ? () => held.shift() : undefined,
    scene3dShutterMagnification: magnification > 0 ? magnification : undefined,
  })
  return planes
}

export function makeSceneMotionAccess(
  state: SceneFrame,
  target: Canvas2D,
  scene: SceneAccess,
  settings: MotionBlurSettings | undefined,
  sources: ModelSources & { outlineText: OutlineText },
): SceneMotionAccess {
  const { frame, rctx, drawing } = state
  const sceneAt = (time: number) => scene.at(time, frame)
  // Code that reaches the scene through this context passes a time alone; the frame is filled in
  // here, so all moments of one exposure are resolved against the same frame.
  const momentRctx = { ...rctx, scene3d: { ...scene, at: sceneAt } }
  const stateAt = (time: number): SceneFrame => ({ ...state, frame: time, rctx: momentRctx })
  const requestAt = (item: TimelineItem, trackOrder: number, time: number): MemberRequest => {
    const { item: shown, transform, renderFrame, renderSpan } = drawing.requestAt(item, trackOrder, time)
    // The drawing may answer with another item and frame than it was asked for, so the request
    // takes those and not `time`.
    return { item: shown, transform, frame: renderFrame, renderSpan, rctx: momentRctx }
  }
  // Named so that `cornersAt` can call its neighbours without `this`, which would be lost if the
  // method were passed on alone.
  const access: SceneMotionAccess = {
    settings,
    sceneAt,
    keyframesOf: (itemId) => rctx.getCurrentKeyframes(itemId),
    async captureLayerAt(item, trackOrder, time, surfaces) {
      const [held] = surfaces
      // The letters of a text may move by themselves.
      if (held && surfaces.length === 1 && item.type !== 'text') {
        // With exactly one surface held, only its place changes with time, so it is placed again
        // without a new drawing. None or several go through the whole capture, which hands them
        // out in order.
        return drawing.placeHeldSurface(item, trackOrder, held, time)
      }
      return captureLayerForScene(item, trackOrder, stateAt(time), target, surfaces)
    },
    surfaceHeldAt: (item, trackOrder, time) => drawing.surfaceHeldAt(item, trackOrder, time),
    captureModelAt: (item, trackOrder, time) =>
      buildModelSceneMember(requestAt(item, trackOrder, time), sources),
    captureSolidAt: (item, trackOrder, time) =>
      buildSolidSceneMember(requestAt(item, trackOrder, time), sources),
    // The call reaches the imported function, not this property, as the keys of an object are not
    // names in scope.
    materialAt: (item, time) => materialAt(item, rctx.getCurrentKeyframes(item.id), time, rctx.fps),
    async cornersAt(item, trackOrder, time) {
      if (item.type === 'model') {
        const model = await access.captureModelAt(item, trackOrder, time)
        if (!model) return []
        const { width, height, depth } = model.size
        // The box of a model lies around its middle plane: a depth of 40 gives corners at -20 and
        // 20.
        return placedCorners(model.placement, [0, 0, width, height], [-depth / 2, depth / 2])
      }
      if (isExtrudedSolid(item)) {
        const solid = await access.captureSolidAt(item, trackOrder, time)
        if (!solid) return []
        const { placement, parts } = solid
        // A solid is followed by the origins of its parts, first moved by the part's own matrix
        // and then by the layer's placement. Parts after the 64th are left out, which bounds the
        // work for long texts.
        return parts
          .slice(0, MOST_FOLLOWED)
          .map(({ matrix }) => placePoint4(placement, placePoint4(matrix, [0, 0, 0])))
      }
      const placed = resolveLayer3DPlacement(requestAt(item, trackOrder, time))
      // No corners means that there is no travel to measure, as for a model or solid that could
      // not be built.
      if (!placed) return []
      const { width, height } = placed.plane
      return placedCorners(placed.placement, [0, 0, width, height], [0])
    },
  }
  return access
}
