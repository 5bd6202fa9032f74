/*
 * Prepares all that is needed to draw a composition at one frame. openCompositionStack takes the
 * plan, derives a context for the surface from the outer one, and works out the running
 * transitions, the masks and the groups through it, so the context has to come first. Two weak
 * maps save work between calls, one with the frame state of a plan and one with the springs of a
 * composition. Both entries are dropped when the revision of the context changes.
 */
import type { CanvasSettings } from '@/animation/records'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import type { Size } from '@/base/geometry'
import { type DrawingGroups, drawingGroups } from '@/document/core/drawing-groups'
import type { ShapeItem, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { makeCompositionScene3D } from '@/scene3d/placement/scene-route'
import { itemAtFrame } from '../layers/draw-request'
import { drawsAsOne } from '../layers/group-box'
import { authoredCanvas, scaleTransform } from '../layers/layer-values'
import { shapeMaskRecord } from '../layers/shape-masks'
import type {
  ActiveTransition,
  CompositionRenderData,
  LayerStack,
  RenderContext,
  ShapeMaskRecord,
} from '../records'
import { activeTransitionsAtFrame, itemEvaluationFrame, resolveActiveShapeMasks } from './frame-state'
import { renderPlanOf } from './nested-compositions'
import { isMaskShape, isShownAt, type RenderPlan } from './render-plan'

/** The layers of a composition at a frame. */
export interface CompositionStack {
  plan: RenderPlan
  stack: LayerStack
  activeTransitions: readonly ActiveTransition[]
  groups: DrawingGroups | null
  /** Drawn by themselves: not as a mask, as a matte, by a transition or inside a group. */
  isLayer(item: TimelineItem): boolean
}

/** The stack of a composition on a surface; the outer context stays as it is. */
export function openCompositionStack(
  data: CompositionRenderData,
  frame: number,
  surface: Size,
  outer: RenderContext,
): CompositionStack {
  const plan = renderPlanOf(data)
  const { trackRenderState, matteSources } = plan
  const rctx = contextOf(data, frame, surface, outer)
  const orderOf = ({ trackId }: TimelineItem) => trackRenderState.trackOrderMap.get(trackId) ?? 0
  const isOnVisibleTrack = (item: TimelineItem) => trackRenderState.visibleTrackIds.has(item.trackId)

  const { activeTransitions, activeMasks } = frameStateAt(frame, plan, data, rctx)
  const joined = new Set(activeTransitions.flatMap(({ leftClip, rightClip }) => [leftClip.id, rightClip.id]))
  // Shared by the grouping and by isLayer, so both agree on which items show at this frame.
  const isDrawn = (item: TimelineItem) =>
    isShownAt(item, frame) && isOnVisibleTrack(item) && !matteSources.has(item.id)
  const groups = drawingGroups([...data.itemsById.values()], {
    isDrawn,
    // A group that serves as a matte is drawn even when its track is hidden, because another layer
    // needs its picture.
    isGroupDrawn: (group) =>
      drawsAsOne(group) && isShownAt(group, frame) && (isOnVisibleTrack(group) || matteSources.has(group.id)),
    orderOf,
  })
  const stack: LayerStack = {
    frame,
    rctx,
    activeMasks,
    adjustmentLayers: plan.visibleAdjustmentLayers.filter(({ layer }) => isShownAt(layer, frame)),
    transitions: activeTransitions.map((entry) => ({ entry, trackOrder: orderOf(entry.leftClip) })),
    matteSources,
    getTrackOrder(itemId) {
      const item = data.itemsById.get(itemId)
      return item ? orderOf(item) : 0
    },
    getItems: () => data.expressionItems,
  }
  // Opening the drawing needs the finished stack. The stack holds this same context object, so the
  // field set here is seen through it as well.
  if (rctx.scene3d) rctx.layerDrawing = rctx.openLayerDrawing(stack)
  return {
    plan,
    stack,
    activeTransitions,
    groups,
    isLayer: (item) =>
      isDrawn(item) && !isMaskShape(item) && !joined.has(item.id) && !groups?.groupOf(item.id),
  }
}

/**
 * Belongs to one frame, canvas size and revision, and is replaced as a whole when one of them
 * differs.
 */
interface FrameState {
  /** What it was worked out for. */
  made: readonly unknown[]
  activeTransitions: readonly ActiveTransition[]
  activeMasks: readonly ShapeMaskRecord[]
}

/** The last of each plan: a composition of few frames a second, or one that shows twice, is asked for it again. */
const frameStates = new WeakMap<RenderPlan, FrameState>()

function frameStateAt(
  frame: number,
  plan: RenderPlan,
  { markers }: CompositionRenderData,
  rctx: RenderContext,
): FrameState {
  const { canvasSettings: canvas, getCurrentKeyframes } = rctx
  // Compared place by place with the kept list, so the order matters. Whatever else the masks
  // depend on has to show in the revision, or an old state would be served.
  const made = [frame, canvas.width, canvas.height, rctx.revision]
  const known = frameStates.get(plan)
  if (known && made.every((value, at) => value === known.made[at])) return known
  // The plan holds the masks as they were when it was made; the current items take their place
  // before anything is evaluated.
  const current = plan.visibleShapeMasks.map(({ mask, trackOrder }) => ({
    mask: rctx.getCurrentItem(mask) as ShapeItem,
    trackOrder,
  }))
  // Masks are resolved at the authored size, where their values were set. Their transforms are
  // scaled to the output afterwards.
  const masks = resolveActiveShapeMasks(current, {
    canvas: authoredCanvas(canvas),
    frame,
    getKeyframes: getCurrentKeyframes,
    getItem: (itemId) => canvas.getExpressionItem?.(itemId),
    getItems: canvas.getExpressionItems,
    activeCameraAt: canvas.expressionCameraAt,
    getPreviewTransform: canvas.getPreviewTransform,
    markers,
    evaluationSession: canvas.evaluationSession,
    springs: canvas.springs,
    compositions: canvas.expressionCompositions,
  })
  const scale = outputScale(canvas)
  const state = {
    made,
    activeTransitions: activeTransitionsAtFrame(plan.transitionWindows, frame),
    activeMasks: masks.map(({ shape, trackOrder, transform }) => {
      // The outline is taken at the item's own evaluation frame, which may differ from the frame
      // of the composition.
      const shown = itemAtFrame(shape, itemEvaluationFrame(shape, frame, canvas.fps), rctx) as ShapeItem
      return shapeMaskRecord(
        { shape: shown, trackOrder, transform: scaleTransform(transform, scale) },
        canvas,
      )
    }),
  }
  frameStates.set(plan, state)
  return state
}

interface KeptSprings {
  /** The state of the layers and the sound that they were stepped for. */
  steppedFor: readonly unknown[]
  springs: Map<string, unknown>
}

const keptSprings = new WeakMap<CompositionRenderData, KeptSprings>()

/** Stepped on from frame to frame while a composition stays as it is. */
function springsOf(data: CompositionRenderData, { revision, soundLevels }: RenderContext) {
  // The sound levels are compared by identity, so the springs carry on only while the same object
  // comes back.
  const state = [revision, soundLevels.of(data)]
  const known = keptSprings.get(data)
  if (known?.steppedFor.every((part, at) => part === state[at])) return known.springs
  const springs = new Map<string, unknown>()
  // The map starts empty, which sets the springs back to their beginning. It is handed out itself
  // and not as a copy, so what is stepped in one frame is there for the next.
  keptSprings.set(data, { steppedFor: state, springs })
  return springs
}

function contextOf(
  data: CompositionRenderData,
  frame: number,
  surface: Size,
  outer: RenderContext,
): RenderContext {
  // Keyframes of the outer context win over those stored with the composition.
  const getCurrentKeyframes = (itemId: string) =>
    outer.getCurrentKeyframes(itemId) ?? data.keyframesMap.get(itemId)
  // Later entries win: width and height are those of the surface, while the logical size stays
  // that of the composition, such as 1920 by 1080 on a surface of 960 by 540. Effect time includes
  // the start: frame 30 with a start of 60 at 30 frames a second is at 3 seconds.
  const canvasSettings: CanvasSettings = {
    ...outer.canvasSettings,
    ...surface,
    logicalWidth: data.width,
    logicalHeight: data.height,
    fps: data.fps,
    startFrame: data.startFrame,
    effectTimeSeconds: (frame + data.startFrame) / data.fps,
    getExpressionItem(itemId) {
      const item = data.itemsById.get(itemId)
      return item && outer.getCurrentItem(item)
    },
    getExpressionItems: () => data.expressionItems,
    expressionCameraAt: data.activeCameraAt,
    getExpressionKeyframes: getCurrentKeyframes,
    expressionMarkers: data.markers,
    evaluationSession: {
      ...createEvaluationSession(),
      audioBehaviourEnvelopes: outer.soundLevels.of(data),
    },
    springs: springsOf(data, outer),
  }
  const { getExpressionItem: getItem, getExpressionItems: getItems } = canvasSettings
  // Takes the canvas as an argument because the scene is built for two sizes, that of the surface
  // and that of the composition.
  const sceneOn = (canvas: CanvasSettings) =>
    makeCompositionScene3D(
      {
        canvas,
        getItem: getItem!,
        getItems: getItems!,
        getKeyframes: getCurrentKeyframes,
        activeCameraAt: data.activeCameraAt,
      },
      {
        tracks: data.sortedTracks,
        items: data.expressionItems,
        markers: data.markers,
        scene3d: data.scene3d,
      },
      new Map(),
    )
  const { width, height } = data
  // Expressions get the scene at the authored size, built when they ask for it and with the
  // session they pass. It is added afterwards, as it spreads the settings it belongs to.
  canvasSettings.expressionScene3d = (evaluationSession) =>
    sceneOn({ ...canvasSettings, width, height, evaluationSession })
  const scene3d = sceneOn(canvasSettings)
  // The outer drawing of layers is cleared, since it belongs to another stack;
  // openCompositionStack opens a new one where there is a scene.
  return {
    ...outer,
    fps: data.fps,
    canvasSettings,
    keyframesMap: data.keyframesMap,
    getCurrentKeyframes,
    scene3d: scene3d && outer.forces3DPass ? { ...scene3d, route: 'pass' } : scene3d,
    layerDrawing: undefined,
  }
}
