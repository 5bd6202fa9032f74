import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import type { Matrix4, Vector3 } from '@/base/matrix4'
import type { TextIn } from '@/base/translate'
import type { EffectEntry, ItemTransform, Scene3DSettings, ShapePath, TimelineItem } from '@/document/records'
import type { VideoLayerContext } from '@/media/records'
import type { Scene3DResolver } from './placement/scene-resolver'

/** Why a 3D command changed nothing. */
export type RefusalCode =
  | 'not_found'
  | 'not_a_camera'
  | 'camera_has_parent'
  | 'camera_rotation_keyed'
  | 'layer_behind_camera'
  | 'not_a_light'
  | 'too_many_lights'
  | 'too_many_shadow_lights'
  | 'not_3d_capable'
  | 'not_a_primitive'
  | 'extrusion_unsupported_layer'
  | 'per_character_needs_text'

/** The columns of `rotation` are right, down and forward. */
export interface CameraRecord {
  eye: Vector3
  rotation: Matrix4
  /** A layer this many px in front of the eye shows at full size. */
  zoom: number
  /** Where the picture's axis meets the canvas. */
  centre: Point
  pointOfInterest?: Vector3
  /** Canvas px for a px of the scene; such a view has no perspective. */
  orthographic?: { scale: number }
}

/** The flat rectangle that a 3D layer is, in canvas px; the anchor counts from its top left corner. */
export interface LayerPlane extends Size {
  left: number
  top: number
  anchorX: number
  anchorY: number
  rotation: number
  skew: number
  skewAxis: number
  flipX: boolean
  flipY: boolean
}

export interface Layer3DPlacement {
  plane: LayerPlane
  /** From px of the plane, counted from its top left corner, into the scene. */
  placement: Matrix4
  camera: CameraRecord
  /** From the plane onto the canvas; null when a point lies at or behind the camera. */
  project(points: readonly Point[]): Point[] | null
}

/** The 3D scene of one composition. */
export interface SceneAccess {
  route: SceneRoute
  settings: Scene3DSettings
  /** The moments of an open shutter have the camera and the lights of the frame that they belong to. */
  at(time: number, frame?: number): Scene3DResolver
}

/** Drawn by the 3D engine, or as planes on a 2D canvas. */
export type SceneRoute = 'pass' | 'classic'

/** A flat layer on its way into the scene. */
export interface CapturedPlane {
  item: TimelineItem
  surface: OffscreenCanvas
  placement: Matrix4
  /** Where the corners of the surface lie on the plane, clockwise from the top left. */
  corners: readonly Point[]
  /** 0 to 1, not yet in the surface. */
  opacity: number
}

/** Why extruded text or shapes stay flat, or what of them does not show. */
export interface SolidNotice {
  code: TextIn<'scene3d.geometry.notices'>
  flat: boolean
  /** The letters that it is about. */
  characters?: string
}

/** What this folder reads of a render context. */
export interface SceneDrawContext extends VideoLayerContext {
  strictMedia: boolean
  scene3d?: SceneAccess
  scene3dCapture?(plane: CapturedPlane): void
  /** The surfaces of an earlier capture, one a call. */
  scene3dSurfaceFor?(item: TimelineItem): OffscreenCanvas | undefined
  scene3dShutterMagnification?: number
  layerDrawing?: SceneLayerDrawing
}

/** One layer, evaluated and ready to draw. */
export interface ItemDrawRequest {
  item: TimelineItem
  transform: ItemTransform
  frame: number
  rctx: SceneDrawContext
  renderSpan?: RenderSpan
  /** Cut by masks of its own or from above. */
  isMasked: boolean
  /** Draws what the layer holds, without placing it. */
  renderContent(target: Canvas2D): Promise<void>
}

/** A layer's values at a frame. */
interface LayerRenderRequest {
  item: TimelineItem
  transform: ItemTransform
  renderFrame: number
  renderSpan?: RenderSpan
  /** They act on a 3D layer's own picture, before it is placed. */
  layerEffects: readonly EffectEntry[]
}

export interface PlaneRaster {
  source: OffscreenCanvas
  /** Clockwise from the top left, px of the plane. */
  corners: readonly Point[]
  warp: PlaneWarp
}

/** How a picture fills a quad that is no parallelogram. */
export type PlaneWarp = 'projective' | 'mesh'

/** How layers of a 3D scene get drawn; the renderer hands it in. */
export interface SceneLayerDrawing {
  requestAt(item: TimelineItem, trackOrder: number, time: number): LayerRenderRequest
  drawLayer(
    target: Canvas2D,
    item: TimelineItem,
    request: LayerRenderRequest,
    rctx: SceneDrawContext,
  ): Promise<void>
  /** A model or solid by itself, where it can't stand among its neighbours. False without the 3D engine. */
  drawBody(target: Canvas2D, item: TimelineItem): Promise<boolean>
  /** The layer can't be drawn straight onto the canvas. */
  needsOwnRaster(request: ItemDrawRequest): boolean
  /** With its masks and layer effects; without a quad at the size of the plane. */
  rasterForPlane(
    request: ItemDrawRequest,
    plane: LayerPlane,
    quad: readonly Point[] | null,
  ): Promise<PlaneRaster | null>
  drawIntoQuad(
    target: Canvas2D,
    source: OffscreenCanvas,
    quad: readonly Point[],
    warp: PlaneWarp,
    opacity: number,
  ): void
  /** A picture that stays the same while the shutter is open. */
  surfaceHeldAt(item: TimelineItem, trackOrder: number, time: number): OffscreenCanvas | null
  placeHeldSurface(
    item: TimelineItem,
    trackOrder: number,
    surface: OffscreenCanvas,
    time: number,
  ): CapturedPlane[]
  shutterMagnification(item: TimelineItem, surfaces: readonly OffscreenCanvas[]): number
  /** The outline of a shape in its own px, operators applied. */
  shapePath(item: TimelineItem, size: Size, seconds: number): ShapePath[]
}
