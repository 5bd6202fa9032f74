/*
 * Works out what a timeline item looks like at one frame, and builds the contexts through which
 * links and expressions read other items. Keyed fields are written into a copy of the item,
 * transforms go to `animateTransform`, and depth values are read one property at a time. Frames
 * passed to the evaluating functions count from the start of the clip, whereas contexts count on
 * the timeline. Results are cached by object identity, in sessions, look-up maps and a weak map of
 * keyframe containers, so changed input has to arrive as new objects.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { firstOf } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import { isIn3D } from '@/document/core/item-rules'
import { layersInOrder } from '@/document/core/tracks'
import type {
  Canvas,
  Composition,
  ItemKeyframes,
  ItemTransform,
  Marker,
  Scene3DSettings,
  TimelineItem,
  Track,
} from '@/document/records'
import { evaluateExpression } from '../drivers/expressions'
import { isPlacementKey, type PropertyAccess, propertyAccess } from '../properties/property-access'
import type {
  CanvasSettings,
  CompositionLookup,
  EvaluationContext,
  EvaluationSession,
  ExpressionContext,
  Scene3DFor,
  SessionContext,
} from '../records'
import { cameraSchedule } from './camera-schedule'
import { makeEvaluationSession } from './evaluation-session'
import { discreteValueAt, evaluateLane, interpolateColorKeyframes } from './interpolation'
import { laneIndexOf } from './lane-index'
import { atFrame, driveValue, propertyValueAt } from './property-values'
import { evaluatePathAt, isPathKeyframed } from './shape-paths'
import { animateTransform } from './transform-values'

/** Depth, tilt and orientation of a layer, px and degrees. */
export interface Layer3D {
  z: number
  anchorZ: number
  rotationX: number
  rotationY: number
  orientationX: number
  orientationY: number
  orientationZ: number
}

export const DEFAULT_LAYER_3D: Readonly<Layer3D> = {
  z: 0,
  anchorZ: 0,
  rotationX: 0,
  rotationY: 0,
  orientationX: 0,
  orientationY: 0,
  orientationZ: 0,
}

export function createEvaluationSession(): EvaluationSession {
  return makeEvaluationSession(evaluateExpression)
}

/** The context with caches of its own where it brings none. */
export function withSession(context: ExpressionContext): SessionContext {
  // Each call without a session makes new caches, so two such calls share nothing. Pass the
  // returned context on within one evaluation, and bring a session to share work between layers.
  return context.session ? (context as SessionContext) : { ...context, session: createEvaluationSession() }
}

/**
 * The item with every keyed number, colour and switch at its value at a frame of the clip; the same object when nothing
 * moves. Its placement comes from `resolveItemTransform`, its effects from `applyAnimatedEffectParams`.
 */
export function evaluateItemAtFrame(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
  context?: ExpressionContext,
): TimelineItem {
  if (!keyframes) return item
  const moving = movingFieldsOf(keyframes)
  // Returning the item itself lets callers detect by identity that nothing was written; a
  // container with placement keys alone also ends here.
  if (moving.length === 0 && !isPathKeyframed(keyframes)) return item

  const index = laneIndexOf(keyframes)
  // Caches are needed only when some property is driven, and one session then serves every field
  // in the loop.
  const driving = context && index.driven.size > 0 ? withSession(context) : undefined
  // Paths go in first, so the field writes below build on the patched item and keep its new path.
  let next = isPathKeyframed(keyframes) ? patchItem(item, evaluatePathAt(item, keyframes, frame, fps)) : item
  for (const { property, access, isColor } of moving) {
    // A switch takes precedence: its value is written at once, and lanes or drivers of the same
    // property are passed over. The item's stored value goes along as the base.
    const switched = index.discrete.get(property)
    if (switched) {
      const value = discreteValueAt(switched.keyframes, frame, access.read(item) as string)
      next = access.write(next, value)
      continue
    }
    const lane = index.lanes.get(property)
    if (lane && isColor) {
      // An item without a stored colour takes that of its first key as the base, so the
      // interpolation has a colour to work from.
      const base = String(access.read(item) ?? firstOf(lane.keyframes).value)
      const color = interpolateColorKeyframes(lane.keyframes, frame, base, lane.colorInterpolation)
      next = access.write(next, color)
      continue
    }
    // Base values are read from the original item and not from `next`, so the order of the fields
    // does not change what each one starts from.
    const value = lane ? evaluateLane(lane.keyframes, frame, 0, fps) : access.read(item)
    // A field that holds no number, or is absent and has no lane, is left alone even when
    // something drives it.
    if (typeof value !== 'number') continue
    const isDriven = driving && index.driven.has(property)
    if (lane || isDriven) {
      // Drivers start from the keyed value, or from the stored one when there is no lane. Without
      // a context a driven field shows its keys alone.
      next = access.write(next, isDriven ? driveValue(item.id, property, value, driving) : value)
    }
  }
  return next
}

/** Keys, links, behaviours and expressions of the transform; without a context keys only. */
export function resolveVectorProperties<Transform extends ItemTransform>(
  base: Transform,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
  context?: ExpressionContext,
): Transform {
  return animateTransform(base, keyframes, frame, fps, context && withSession(context))
}

/** A layer's depth and tilt at a frame of the clip; zeros for a flat layer. */
export function evaluateLayer3D(
  layer: TimelineItem,
  frame: number,
  context?: ExpressionContext,
): Readonly<Layer3D> {
  if (!isIn3D(layer)) return DEFAULT_LAYER_3D
  const { transform } = layer
  // A copy is filled because the defaults are a shared object that flat layers receive as it is.
  const values = { ...DEFAULT_LAYER_3D }
  const fields = Object.keys(DEFAULT_LAYER_3D) as (keyof Layer3D)[]
  // The driven path needs both the item and its keyframe container in the context. Otherwise each
  // field falls back on its own, from the preview to the stored transform to 0, so a preview may
  // cover just some of the fields.
  if (!context?.getKeyframes(layer.id) || !context.getItem(layer.id)) {
    const preview = context?.getPreview3D?.(layer.id)
    for (const field of fields) values[field] = preview?.[field] ?? transform?.[field] ?? 0
    return values
  }
  // The incoming frame counts within the clip, but the context needs a timeline frame: a clip
  // starting at 100, asked for frame 5, is read at 105.
  const moment = atFrame(withSession(context), layer.from + frame)
  for (const field of fields) values[field] = Number(propertyValueAt(layer.id, field, moment) ?? 0)
  return values
}

/** One timeline as the stores or a project file hold it. */
export interface TimelineState {
  /** Null on the main timeline. */
  compositionId?: string | null
  name?: string
  fps: number
  /**
   * The size falls back to 1920 × 1080 where it is left out.
   */
  width?: number
  height?: number
  startFrame?: number
  /**
   * When this is left out, the items are gathered from the tracks; a list that is given wins, even
   * an empty one.
   */
  items?: readonly TimelineItem[]
  tracks?: readonly Track[]
  keyframes?: readonly ItemKeyframes[]
  markers?: readonly Marker[]
  scene3d?: Scene3DSettings
}

/** `canvas` names the pass that the scene is made for. */
type MakeScene3D = (
  context: EvaluationContext & { canvas: Pick<CanvasSettings, 'evaluationSession'> },
  timeline: TimelineState,
) => ReturnType<Scene3DFor>

/** The open timeline and every composition; keep it until one of its inputs is another object. */
export function buildEvaluationContext(
  timeline: TimelineState & {
    textParentScale?: Canvas['textParentScale']
    /** The main timeline while a composition is open. */
    mainTimeline?: Partial<TimelineState>
  },
  compositions: () => ReadonlyMap<string, Composition>,
  scene3dFor?: MakeScene3D,
): CompositionLookup {
  const { textParentScale, mainTimeline, ...open } = timeline
  const { fps, width = 1920, height = 1080 } = open
  const contexts = new Map<string, EvaluationContext>()
  const contextOf = (id: string, name: string, state: TimelineState) => {
    // A context made earlier is returned without a look at `state`, so entries have to be dropped
    // whenever the compositions change.
    const known = contexts.get(id)
    if (known) return known
    const context = timelineContext(id, name, state, textParentScale, scene3dFor)
    contexts.set(id, context)
    return context
  }
  // While a composition is open, the main timeline takes rate and size from it unless
  // `mainTimeline` brings its own. With no composition open, the open timeline is the main one.
  const mainState = open.compositionId ? { fps, width, height, ...mainTimeline } : open
  const root = contextOf(MAIN_TIMELINE, mainState.name ?? MAIN_TIMELINE, mainState)
  let source: ReadonlyMap<string, Composition> | undefined
  let list: readonly Composition[] = []
  return {
    root,
    find(name) {
      const current = compositions()
      // The map is fetched on each look-up and compared by identity, so a change inside the same
      // map goes unnoticed. A new map drops every context but the root, which does not depend on
      // it.
      if (current !== source) {
        source = current
        list = [...current.values()].filter(Boolean)
        contexts.clear()
        contexts.set(MAIN_TIMELINE, root)
      }
      const found = findCompositionByName(list, name)
      // Compositions are searched first, so one that is itself named `main` hides the main
      // timeline. The root answers to that name when the search ends in an error.
      if ('error' in found) return name === MAIN_TIMELINE ? root : found
      const { composition } = found
      // The fields of the open timeline lie over the stored record, so edits show up here before
      // they are stored.
      const state = composition.id === open.compositionId ? { ...composition, ...open } : composition
      return contextOf(composition.id, composition.name, state as TimelineState)
    },
  }
}

/** A plain list of layers, for previews that are no stored timeline. */
export function buildLayerEvaluationContext({
  id,
  name,
  canvas,
  layers,
  entries,
}: {
  id: string
  name: string
  canvas: Canvas
  layers: readonly TimelineItem[]
  entries: readonly ItemKeyframes[]
}): EvaluationContext {
  return {
    ...lookUps(layers, entries),
    id,
    name,
    canvas,
    // The layers keep the order in which they were given, as there are no tracks to sort them by.
    getItems: () => layers,
    activeCameraAt: cameraSchedule([], layers),
  }
}

/** By its exact name, else by its id. */
function findCompositionByName(
  compositions: readonly Composition[],
  name: string,
): { composition: Composition } | { error: string } {
  // A shared name is an error even if it is also the id of some composition, because ids are tried
  // only when no name matches.
  const named = compositions.filter((composition) => composition.name === name)
  if (named.length > 1) {
    const count = NUMBER_WORDS[named.length] ?? named.length
    const ids = named.map(({ id }) => id).join(', ')
    return { error: `${count} compositions are named “${name}” (${ids}): rename one, or name it by its ID` }
  }
  const composition = named[0] ?? compositions.find(({ id }) => id === name)
  return composition ? { composition } : { error: `Couldn’t find comp named “${name}”` }
}

const MAIN_TIMELINE = 'main'
/**
 * Each word stands at the index of its number. The first two are blank since the message needs at
 * least two matches, and from eleven on the digits are used.
 */
const NUMBER_WORDS = ['', '', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine', 'Ten']

function timelineContext(
  id: string,
  name: string,
  state: TimelineState,
  textParentScale: Canvas['textParentScale'],
  scene3dFor: MakeScene3D | undefined,
): EvaluationContext {
  const { fps, width = 1920, height = 1080, startFrame, tracks = [], markers } = state
  const items = state.items ?? tracks.flatMap((track) => track.items)
  let schedule: ((frame: number) => string | null) | undefined
  const context: EvaluationContext = {
    ...lookUps(items, state.keyframes ?? []),
    id,
    name,
    markers,
    canvas: { width, height, fps, textParentScale, startFrame },
    getItems: () => layersInOrder(items, tracks),
    activeCameraAt: (frame) => {
      // Made at the first question about a camera and then kept, so contexts that are never asked
      // skip the work.
      schedule ??= cameraSchedule(tracks, items)
      return schedule(frame)
    },
  }
  if (scene3dFor) {
    // The scene gets a copy of the context whose canvas carries the session of the asking pass.
    // The context itself stays free of any session and can serve several passes.
    context.scene3dFor = (evaluationSession) =>
      scene3dFor({ ...context, canvas: { ...context.canvas, evaluationSession } }, state)
  }
  return context
}

/** The maps are made when the first one is asked for. */
function lookUps(items: readonly TimelineItem[], containers: readonly ItemKeyframes[]) {
  let itemById: Map<string, TimelineItem> | undefined
  let containerById: Map<string, ItemKeyframes> | undefined
  return {
    getItem(itemId: string) {
      // If an id occurs twice, the later item wins. Items added to the list after the first
      // look-up are not found.
      itemById ??= new Map(items.map((item) => [item.id, item]))
      return itemById.get(itemId)
    },
    getKeyframes(itemId: string) {
      containerById ??= new Map(containers.map((container) => [container.itemId, container]))
      return containerById.get(itemId)
    },
    entries: () => containers,
  }
}

interface MovingField {
  property: string
  access: PropertyAccess
  isColor: boolean
}

/** Worked out elsewhere: paths at once, effects with their pulses, rigs and pins where layers are placed and bent. */
const OTHER_KINDS = new Set(['vector', 'effect', 'pathVertex', 'puppetPin', 'rigIk', 'rigParent', 'morph'])

/**
 * Keyed by the container object, so edits must replace the container; one changed in place would
 * keep its old list of fields. Entries go away together with their container.
 */
const movingFields = new WeakMap<ItemKeyframes, readonly MovingField[]>()

function movingFieldsOf(keyframes: ItemKeyframes): readonly MovingField[] {
  const known = movingFields.get(keyframes)
  if (known) return known
  const index = laneIndexOf(keyframes)
  // The set joins keyed, switched and driven properties, so one that has both a lane and a link is
  // handled once.
  const properties = new Set([...index.lanes.keys(), ...index.discrete.keys(), ...index.driven])
  const fields = [...properties].flatMap((property): MovingField[] => {
    const parsed = parsePropertyKey(property)
    const access = propertyAccess(property)
    // Drops keys that cannot be parsed or accessed, kinds that are evaluated elsewhere, and
    // placement, which the transform functions resolve.
    if (!parsed || !access || OTHER_KINDS.has(parsed.kind) || isPlacementKey(property)) return []
    // Decides between blending colours and evaluating numbers; a graphic control can be either and
    // says so itself.
    const isColor =
      parsed.kind === 'color' ||
      parsed.kind === 'listColor' ||
      (parsed.kind === 'graphicControl' && parsed.isColor)
    return [{ property, access, isColor }]
  })
  movingFields.set(keyframes, fields)
  return fields
}
