import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { CanvasSettings, RenderSpan } from '@/animation/records'
import type { Canvas2D, CanvasPool } from '@/base/canvas-pool'
import type { Matrix2D, Rect, Size } from '@/base/geometry'
import type { LruCache } from '@/base/lru-cache'
import type {
  BlendMode,
  Composition,
  CompositionItem,
  CornerPin,
  EffectEntry,
  ItemKeyframes,
  ItemTransform,
  ItemType,
  LottieItem,
  Marker,
  PathVertex,
  Scene3DSettings,
  ShapeItem,
  TimelineItem,
  Track,
  Transition,
} from '@/document/records'
import type { EffectsPipeline } from '@/effects/pipeline'
import type { GpuPipelineManager } from '@/gpu/pipeline-manager'
import type { TransitionSides } from '@/gpu/records'
import type { LottieRenderer } from '@/media/frames/lottie-renderer'
import type { AnimatedImageFrames, VideoLayerContext } from '@/media/records'
import type { Scene3DPass } from '@/scene3d/pass/load-pass'
import type { CameraRecord, SceneDrawContext, SceneLayerDrawing } from '@/scene3d/records'
import type { TextDrawContext } from '@/text/records'
import type { SoundLevels } from './frame/sound-levels'
import type { LayerMoments } from './layers/layer-moments'
import type { LayerTextureCache } from './layers/layer-texture-cache'
import type { StyledLayerCache } from './layers/styled-layer-cache'
import type { ItemSurfaceCache } from './layers/surface-cache'

/**
 * What one render shares between all that draw in it; dropped with the render. Each task works on a shallow
 * copy, as layers and the sides of a transition are drawn side by side: never write on the shared one.
 */
export interface RenderContext
  extends FrameKeys,
    VideoLayerContext,
    SceneDrawContext,
    Omit<TextDrawContext, 'canvasSettings'>,
    PictureKeys,
    PreviewKeys,
    GpuKeys,
    CacheKeys,
    SceneKeys,
    NestingKeys,
    DrawingState {}

interface FrameKeys {
  signal?: AbortSignal
  /** Of the frame alone: aborted when it has taken long and nobody waits for it any more. */
  frameSignal?: AbortSignal
  /** Names a picture that is missing; under `strictMedia` it fails the render instead. */
  reportLeftOut(itemId: string, reason: Reason): void
  /** Of the composition being drawn. */
  keyframesMap: ReadonlyMap<string, ItemKeyframes>
  /** The item as it is now. */
  getCurrentItem(item: TimelineItem): TimelineItem
  /** Draws any layer. It stands here because layers hold layers. */
  renderItem: RenderItem
  /** Draws both clips and joins them; a layer may be matted by clips that a transition joins. */
  renderTransition(entry: ActiveTransition, trackOrder: number, stack: LayerStack): Promise<LayerResult>
  /** Draws a layer into a texture, with all that is on it; null where it takes a canvas. */
  renderOnGpu: RenderOnGpu
  /** How the 3D scene of a stack gets its layers drawn. */
  openLayerDrawing(stack: LayerStack): SceneLayerDrawing
}

interface PictureKeys {
  /** Loads the picture when it is first drawn; null when it can't be had. */
  ensureImageItemReady(item: TimelineItem): Promise<ItemPicture | null>
  /** A player for the animation; null when it can't be played. */
  /** With `noteStandIn` it may be the one from before an edit, until the new one is open. */
  ensureLottieItemReady(item: LottieItem, noteStandIn?: () => void): Promise<LottieRenderer | null>
  /** Finds the files of a 3D scene, whose addresses are then in `sceneAssets` by media id. */
  openSceneAssets(mediaIds: readonly string[]): Promise<void>
  sceneAssets: ReadonlyMap<string, string>
}

/** Set only in a preview: what is being edited. */
interface PreviewKeys {
  getPreviewTransformOverride?(itemId: string): Partial<ItemTransform> | undefined
  getPreview3DOverride?(itemId: string): Partial<ItemTransform> | undefined
  getPreviewEffectsOverride?(itemId: string): EffectEntry[] | undefined
  /** Null takes the pin away, undefined leaves it. */
  getPreviewCornerPinOverride?(itemId: string): CornerPin | null | undefined
  getPreviewPathVerticesOverride?(itemId: string): PathVertex[] | undefined
}

interface GpuKeys {
  /** Without a GPU all that it hands out is null. */
  gpu: GpuPipelineManager<Scene3DPass>
  /** Made for the first effect; the `effects` of `gpu` with its own type. */
  effectsPipeline(): Promise<EffectsPipeline | null>
}

interface CacheKeys {
  /** What layers follow of the sound around them. */
  soundLevels: SoundLevels
  /** Canvases of 8 bits, which every browser copies onto the GPU; the same as `canvasPool` where that has no more. */
  uploadPool: CanvasPool
  /** Half floats in plain memory. */
  softPool: CanvasPool
  /** Layers and masks that look the same from frame to frame, on the GPU. */
  layerTextures: LayerTextureCache
  layerMoments: LayerMoments
  /** Layers with their styles; absent where each is drawn once. */
  styledLayers?: StyledLayerCache
  /** Pictures of flat layers in a 3D scene, and the masks of layers on a canvas. */
  planeSurfaces?: ItemSurfaceCache
  /** What layers above a film last looked like, by item. */
  stillLayers?: LruCache<string, LayerPixels>
  /** What masks that stand still leave of films. */
  stillCovers?: LruCache<string, Uint16Array>
}

export interface LayerPixels {
  /** Null for a layer that moves. */
  look: string | null
  part: Rect
  /** In straight colour; of a soft layer they only tell where it covers something. */
  words: Uint32Array
  opacity: number
  /** Of a soft layer: premultiplied, 65,535 is white. */
  light?: Uint16Array
  /** Lends its memory to the next layer. */
  release?(): void
}

/** How 3D scenes are drawn other than as they are stored. */
interface SceneKeys {
  /** By the 3D engine, also where planes on a canvas would do. */
  forces3DPass?: boolean
  /** Looks through this camera instead of the active one. */
  viewCamera?: CameraRecord
  /** Roughly, as the playhead is being dragged. */
  isHurried?: boolean
}

interface NestingKeys {
  /** By composition id. */
  subCompRenderData: ReadonlyMap<string, CompositionRenderData>
  /** By compound clip id: the data with that clip's own control values. */
  instanceSubCompRenderDataCache: Map<string, InstanceRenderData>
  /** The compositions that this one lies in, outermost first. */
  compositionStack: ReadonlySet<string>
}

/** A layer, a transition or a run of 3D layers that held up its frame. */
export interface SlowTask {
  id: string
  kind: ItemType | 'transition' | 'scene3d'
  ms: number
}

/** What holds for one task and all that is drawn within it. */
interface DrawingState {
  /** Another one when layers may have been edited; none where nobody edits. */
  revision?: number
  /** Told of the tasks of the outermost stack. */
  reportSlowTask?(task: SlowTask): void
  /** The picture so far, for layers that read what lies below them. */
  graphicBackground?: OffscreenCanvas
  /** Px of the surface for a px of the canvas, where a layer is drawn larger than it stands. */
  magnification?: number
  /** Where on the frame a layer lies that is drawn by itself. */
  graphicBackgroundPlacement?: LayerPlacement
  /** The clips that a composition joins which plays as a transition. */
  transitionSources?: Record<'outgoing' | 'incoming', CanvasImageSource>
  isRenderingTransition?: boolean
  /** Canvases of the pool that a run of 3D layers gives back once it is drawn. */
  borrowedSurfaces?: OffscreenCanvas[]
  /** Where the processor draws, a way over the GPU and back takes longer than the drawing. */
  staysInMemory?: boolean
  /** All that a run of 3D layers covers which is drawn by itself. */
  scenePart?: Rect
  /** Items of which only the subject is drawn. */
  subjectMatteItemIds?: ReadonlySet<string>
  /** The sources that this drawing is a matte of, which must not be matted by it in turn. */
  mattedSources?: ReadonlySet<string>
  /** The layers whose effects this drawing is an input of, which it must not read in turn. */
  layerInputChain?: readonly string[]
  /**
   * Draw the layers of a group that composites as one, the only kind that holds its layers. `Deep` draws those that
   * knock out what lies below the group.
   */
  drawGroupLayers?(target: Canvas2D, group: TimelineItem, rctx: RenderContext): Promise<void>
  drawGroupDeepLayers?(target: Canvas2D, group: TimelineItem, rctx: RenderContext): Promise<void>
}

export interface LayerPlacement {
  item: TimelineItem
  transform: ItemTransform
  canvasSettings: CanvasSettings
}

export interface ItemPicture {
  still: DecodedImage
  /** Of a picture that moves. */
  animation?: AnimatedImageFrames
}

export interface DecodedImage extends Size {
  source: HTMLImageElement | ImageBitmap | OffscreenCanvas
  /** Every pixel is known to be opaque. */
  isOpaque?: boolean
}

/** A nested composition, ready to draw. */
export interface CompositionRenderData extends Size {
  fps: number
  durationInFrames: number
  /** Those that have passed before frame 0, for what moves with the seconds of the film. */
  startFrame: number
  compositionControls?: Composition['compositionControls']
  /** The bottom one first. */
  sortedTracks: readonly RenderTrack[]
  /** As the mix has them. */
  heardTracks: readonly Track[]
  keyframesMap: ReadonlyMap<string, ItemKeyframes>
  itemsById: ReadonlyMap<string, TimelineItem>
  /** The layers that expressions may name, in their order. */
  expressionItems: readonly TimelineItem[]
  transitions: readonly Transition[]
  markers: readonly Marker[]
  scene3d?: Scene3DSettings
  activeCameraAt(frame: number): string | null
}

export interface RenderTrack {
  id: string
  order: number
  visible: boolean
  items: readonly TimelineItem[]
}

interface InstanceRenderData {
  source: CompositionRenderData
  overrides: CompositionItem['compositionControlOverrides']
  resolved: CompositionRenderData
}

export interface AdjustmentLayer {
  layer: TimelineItem
  trackOrder: number
}

/** A transition on screen at a frame; the end is the frame after its last. */
export interface ActiveTransition {
  transition: Transition
  leftClip: TimelineItem
  rightClip: TimelineItem
  /** Eased, so it may pass 0 and 1. */
  progress: number
  transitionStart: number
  transitionEnd: number
  durationInFrames: number
  leftPortion: number
  rightPortion: number
  cutPoint: number
}

export interface ActiveShapeMask {
  shape: ShapeItem
  trackOrder: number
  transform: ItemTransform
}

/** A mask layer as it cuts the layers on the tracks below it; `layers/shape-masks.ts` makes it. */
export interface ShapeMaskRecord {
  itemId: string
  trackOrder: number
  /** The outline in canvas px. */
  path: Path2D
  type: 'clip' | 'alpha'
  inverted: boolean
  /** Blur radius, px. */
  feather: number
  /** 0 to 1. */
  opacity: number
  /** Equal for masks that cut alike; null for one that changes on every frame. */
  look: string | null
}

/** One stack of layers at a frame: of the composition, of a nested one or of a group. */
export interface LayerStack {
  frame: number
  rctx: RenderContext
  activeMasks: readonly ShapeMaskRecord[]
  adjustmentLayers: readonly AdjustmentLayer[]
  /** Of the whole composition, also for a group. */
  transitions: readonly { entry: ActiveTransition; trackOrder: number }[]
  /** Items that only serve as mattes and aren't drawn themselves, neither as layers nor by a transition. */
  matteSources: ReadonlySet<string>
  /** 0 for an item without a track. */
  getTrackOrder(itemId: string): number
  getItems(): readonly TimelineItem[]
}

/** A layer's values, effects and masks at a frame. */
export interface LayerRenderRequest {
  item: TimelineItem
  transform: ItemTransform
  effects: readonly EffectEntry[]
  /** They act on a 3D layer's own picture, before it is placed. */
  layerEffects: readonly EffectEntry[]
  masks: readonly ShapeMaskRecord[]
  /** The frame whose values show; Posterize Time holds it. */
  renderFrame: number
  renderSpan?: RenderSpan
}

export interface DrawOptions {
  /** The layer without its styles, to cut a hole with. */
  coverageOnly?: boolean
  /** Of a group: only the layers that cut through it. */
  deepKnockoutOnly?: boolean
  /** Of a compound clip: only these of its layers. */
  collapsedLayers?: ReadonlySet<string>
  layerEffects?: readonly EffectEntry[]
}

export type RenderItem = (
  target: Canvas2D,
  item: TimelineItem,
  transform: ItemTransform,
  frame: number,
  rctx: RenderContext,
  /** Added to the frame for layers that keep a clock of their own. */
  sourceFrameOffset?: number,
  renderSpan?: RenderSpan,
  masksAbove?: readonly ShapeMaskRecord[],
  options?: DrawOptions,
) => Promise<void>

export type RenderOnGpu = (
  request: LayerRenderRequest,
  rctx: RenderContext,
  options: DrawOptions,
  /** Other layers that its effects read. */
  pictureOf?: (itemId: string) => OffscreenCanvas | undefined,
) => Promise<LayerResult | null>

/** One layer, evaluated and ready to draw; sizes are px of the surface. */
export interface LayerDrawRequest {
  item: TimelineItem
  transform: ItemTransform
  frame: number
  rctx: RenderContext
  masksAbove: readonly ShapeMaskRecord[]
  sourceFrameOffset: number
  renderSpan?: RenderSpan
  options: DrawOptions
  /** On a surface where the layer stands upright: how the canvas is turned against it. */
  turn?: Matrix2D
}

/** A drawn layer on its way to the compositor, which gives everything back. */
export interface LayerResult {
  /** As large as the frame. */
  source?: OffscreenCanvas
  /** Of the texture pool, straight alpha. */
  gpuTexture?: GPUTexture
  /** Of `gpuTexture`; 1 when left out. */
  opacity?: number
  /** It was drawn on a canvas on its way to the GPU. */
  isRasterised?: boolean
  /** Added to the picture as light. */
  glow?: OffscreenCanvas
  /** What the layer covers, taken out before it is added. */
  cut?: OffscreenCanvas
  sides?: TransitionSides
  linearTexture?: GPUTexture
  linearGlow?: GPUTexture
  poolCanvases: OffscreenCanvas[]
  blendMode?: BlendMode
}

/** Where a named part of a drawn graphic lies, in units of its scene. */
export interface PartBox extends Rect {
  id: string
  /** Of a part that holds nothing but words. */
  text?: string
  /** As CSS tells them; of a drawing, what fills it. */
  color?: string
  background?: string
}
