/*
 * Answers what a running expression asks about the project: values, layers, compositions, markers
 * and audio. A run goes through `withHostJob`, which puts its job on a stack, and the host
 * functions work from the job on top. Layers and compositions cross to the sandbox as numbers,
 * which the functions here turn back into a context and a layer. Separately, `layerReference`
 * numbers lists of layers, so that finds can be shared between expressions on the same list.
 */
import { lastOf } from '@/base/known-entries'
import { isIn3D } from '@/document/core/item-rules'
import { clipSourceTiming, isLimitedBySource } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { ExpressionRunContext } from '../records'
import { SILENCE_DB } from '../values/audio-envelopes'
import { isDrivenValue } from '../values/axes'
import { fittedTransform } from '../values/fitted-transform'
import { layerIndexOf } from './expression-references'
import type { HostFunction } from './expression-sandbox'
import { convertPoint, orientationTowards } from './expression-space'

/** An expression that is running. */
export interface HostJob {
  itemId: string
  property: string
  context: ExpressionRunContext
  /** The own context first, then those of the compositions that the script named. */
  scopes?: ExpressionRunContext[]
  /**
   * The place in `scopes` of each composition by name, so naming it again in the same job gives
   * the same number.
   */
  scopeNames?: Map<string, number>
}

/** A layer crosses as the number of its scope times this, plus its own number. */
const SCOPE_FACTOR = 65536

/** In the order in which the prelude counts them. */
const READ_PROPERTIES = [
  ...['position', 'scale', 'rotation', 'opacity', 'anchor', 'z', 'rotationX', 'rotationY'],
  ...['orientationX', 'orientationY', 'orientationZ'],
  ...['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ', 'zoom'],
  ...['lightIntensity', 'coneAngle', 'coneFeather', 'falloffRadius', 'falloffDistance'],
  ...['shadowDarkness', 'shadowDiffusion'],
]

const jobs: HostJob[] = []

/** Runs nest: a host function may work out another property that has an expression as well. */
export function withHostJob<T>(job: HostJob, run: () => T): T {
  jobs.push(job)
  try {
    return run()
  } finally {
    // Popped even when the run throws; otherwise the outer expression would be answered from the
    // job that failed.
    jobs.pop()
  }
}

/** What expressions ask of the project, for the job on top. Times are seconds. */
export const HOST_FUNCTIONS = {
  self: ownValueAt,
  // Takes a whole list, so many samples cost one crossing from the sandbox.
  selfMany: (times: number[]) => times.map(ownValueAt),
  keys: () =>
    (currentJob().context.propertyKeyframes ?? []).map(({ time, value }) =>
      typeof value === 'number' ? [time, value] : [time, value.x, value.y],
    ),
  // `slot` is a place in READ_PROPERTIES and must mean the same in the SLOTS of the sandbox: 4 is
  // `anchor` here and `anchorPoint` there. Reordering one list alone would read another property.
  read(ref: number, slot: number, time: number) {
    const { context, layer } = layerOf(ref)
    return valueAt(context, layer.id, READ_PROPERTIES[slot]!, time)
  },
  prop: (itemId: string, property: string, time: number) =>
    valueAt(currentJob().context, itemId, property, time),

  layer(key: string | number, scope: number) {
    // A layer that is not found has the index -1, which becomes 0; numbers of layers start at 1.
    const number = layerIndexOf(layersOf(scopeAt(scope)), key) + 1
    if (number === 0) throw new Error(`Couldn’t find layer “${key}”`)
    return number
  },
  layerInfo(ref: number) {
    const { context, layer } = layerOf(ref)
    const { width, height } = fittedTransform(layer, context.canvas ?? DEFAULT_CANVAS)
    const { from, durationInFrames, ageAtStart = 0 } = layer
    // Layers count from the start frame of the composition: at 30 fps, `from` 60 with a start
    // frame of 30 gives 3 seconds.
    const start = (from + startOf(context)) / context.fps
    const { sourceStart, sourceFps = context.fps, speed } = clipSourceTiming(layer)
    const isOfSource = isLimitedBySource(layer) && !layer.isReversed
    // What was cut off before the layer begins, in seconds of the composition. A source start of
    // 48 at 24 fps and double speed is 48 / 24 / 2 = 1 second, so a layer that begins at 3 has its
    // start time at 2. Reversed layers and those without a limiting source use `ageAtStart`
    // instead.
    const skipped = isOfSource ? sourceStart / sourceFps / speed : ageAtStart / context.fps
    const parent = layerNumber(context, layer.transformParent?.parentItemId)
    // The order is that of LAYER_FACTS in the sandbox, which picks facts by place; change both
    // together.
    return [
      ...[layer.label, start, start + durationInFrames / context.fps, start - skipped],
      ...[width, height, parent, isIn3D(layer) ? 1 : 0],
    ]
  },
  space(ref: number, conversion: number, x: number, y: number, z: number, time: number) {
    const { context, layer } = layerOf(ref)
    return convertPoint(context, layer, conversion, [x, y, z], frameAt(context, time))
  },
  lookAt: (...points: [number, number, number, number, number, number]) => {
    const [x, y, z, toX, toY, toZ] = points
    return orientationTowards([toX - x, toY - y, toZ - z])
  },
  text(ref: number) {
    const { layer } = layerOf(ref)
    if (layer.type !== 'text') throw new Error(`“${layer.label}” is not a text layer`)
    return layer.text
  },
  // Names come from the script unchecked, and an argument left out arrives as null through JSON,
  // so both are tested before use. A time of null means the current frame.
  effect(ref: number, effect: unknown, param: unknown, time: number | null) {
    if (!isKey(effect)) throw new Error('effect() takes an effect name or number')
    if (!isKey(param)) throw new Error('An effect parameter is named by its name or number')
    const { context, layer } = layerOf(ref)
    if (!context.effectParam) throw new Error('Effects cannot be read here')
    const frame = time === null ? context.globalFrame : frameAt(context, time)
    return context.effectParam(layer.id, effect, param, frame)
  },
  audio(ref: number, time: number) {
    const { context } = currentJob()
    // Reference 0 stands for no layer in particular and passes null on.
    const itemId = ref === 0 ? null : layerOf(ref).layer.id
    return context.audioLevel?.(itemId, frameAt(context, time)) ?? SILENCE_DB
  },
  markers(ref: number) {
    const context = scopeAt(Math.floor(ref / SCOPE_FACTOR))
    // A reference without a layer number asks for the whole composition: 65536 gives all markers
    // of scope 1, 65538 those of its second layer.
    const itemId = ref % SCOPE_FACTOR === 0 ? undefined : layerOf(ref).layer.id
    return (context.markers ?? [])
      .filter((marker) => itemId === undefined || marker.clipId === itemId)
      .map(({ frame, label = '' }) => [(frame + startOf(context)) / context.fps, label])
  },

  // Answers 0 when there is no camera, which the sandbox turns into an error.
  activeCamera(time: number, scope: number) {
    const context = scopeAt(scope)
    return layerNumber(context, context.activeCameraAt?.(frameAt(context, time)) ?? undefined)
  },
  comp(scope: number) {
    const context = scopeAt(scope)
    const layers = layersOf(context)
    const { width, height } = context.canvas ?? DEFAULT_CANVAS
    // A composition lasts until its last layer ends; the 0 keeps one without layers from lasting
    // -Infinity.
    const frames = Math.max(0, ...layers.map(({ from, durationInFrames }) => from + durationInFrames))
    return [width, height, frames / context.fps, layers.length, context.fps]
  },
  compRef(name: unknown) {
    if (typeof name !== 'string') throw new Error('comp() takes a composition name')
    const job = currentJob()
    job.scopeNames ??= new Map()
    const known = job.scopeNames.get(name)
    if (known !== undefined) return known
    const found = job.context.comp?.(name) ?? { error: `Couldn’t find comp named “${name}”` }
    if ('error' in found) throw new Error(found.error)
    job.scopes ??= [job.context]
    // The own context holds place 0, so the first composition found gets 1. A failed search throws
    // before anything is stored.
    const scope = job.scopes.push(found) - 1
    job.scopeNames.set(name, scope)
    return scope
  },
} satisfies Record<string, HostFunction>

/**
 * Their arguments cross as plain numbers, without JSON. A function that takes a string, a list or
 * null must stay out of this list.
 */
export const NUMERIC_HOST_FUNCTIONS = ['self', 'read', 'layerInfo', 'activeCamera', 'markers']

/** Of the list of layers and the layer in it; expressions on one list share what they find there. */
export function layerReference(context: ExpressionRunContext, itemId: string): number {
  // The second layer of list 3 gives 3 * 65536 + 2 = 196610. The upper part is the key of a list
  // here, not a scope of the job as in `layerOf`.
  return layerListOf(context).key * SCOPE_FACTOR + layerNumber(context, itemId)
}

interface LayerList {
  key: number
  /** From 1. */
  numbers: ReadonlyMap<string, number>
}

/**
 * Keyed by the array itself: a new array gets a new key even with the same layers, while one
 * changed in place would keep its old numbers.
 */
const layerLists = new WeakMap<readonly TimelineItem[], LayerList>()
/**
 * One constant for contexts without layers; a fresh array each time would get a new key on every
 * call.
 */
const NO_LAYERS: readonly TimelineItem[] = []
let listCount = 0

function layerListOf(context: ExpressionRunContext): LayerList {
  const layers = layersOf(context)
  let list = layerLists.get(layers)
  if (!list) {
    list = { key: ++listCount, numbers: new Map(layers.map(({ id }, index) => [id, index + 1])) }
    layerLists.set(layers, list)
  }
  return list
}

/**
 * 0 means no layer, whether no id was given or the id is not in this list.
 */
function layerNumber(context: ExpressionRunContext, itemId: string | undefined): number {
  return (itemId !== undefined && layerListOf(context).numbers.get(itemId)) || 0
}

function layersOf({ layers = NO_LAYERS }: ExpressionRunContext): readonly TimelineItem[] {
  return layers
}

function currentJob(): HostJob {
  return lastOf(jobs)
}

/**
 * Scope numbers belong to one job. Before a composition has been named, only 0 exists, so a number
 * kept from another run can point past the list.
 */
function scopeAt(scope: number): ExpressionRunContext {
  const { context, scopes = [context] } = currentJob()
  const found = scopes[scope]
  if (!found) throw new Error('This composition was found by another expression')
  return found
}

/**
 * Takes a reference apart: 65538 is scope 1 and layer 2, found at index 1. Layer number 0 gives
 * index -1 and so the error.
 */
function layerOf(ref: number): { context: ExpressionRunContext; layer: TimelineItem } {
  const context = scopeAt(Math.floor(ref / SCOPE_FACTOR))
  const layer = layersOf(context)[(ref % SCOPE_FACTOR) - 1]
  if (!layer) throw new Error('This layer is gone')
  return { context, layer }
}

/**
 * Falls back to `preValue` when the context has no `valueAtFrame` or gets nothing from it.
 */
function ownValueAt(time: number): number | [number, number] {
  const { context } = currentJob()
  return plainValue(context.valueAtFrame?.(frameAt(context, time)) ?? context.preValue) as
    | number
    | [number, number]
}

function valueAt(context: ExpressionRunContext, itemId: string, property: string, time: number): unknown {
  const value = context.resolveProperty(itemId, property, frameAt(context, time))
  // Only undefined and null count as missing, so 0 and empty text are returned as values.
  if (value !== undefined && value !== null) return plainValue(value)
  const label = layersOf(context).find(({ id }) => id === itemId)?.label
  throw new Error(
    label === undefined ? `There is no layer “${itemId}”` : `“${label}” has no property “${property}”`,
  )
}

/** Whole where it is meant to be: seconds and back leave a trace. */
function frameAt({ fps }: ExpressionRunContext, time: number): number {
  const frame = time * fps
  const whole = Math.round(frame)
  // 2.9999999 becomes frame 3, while 2.5 stays between frames.
  return Math.abs(frame - whole) < 1e-6 ? whole : frame
}

function startOf({ canvas }: ExpressionRunContext): number {
  return canvas?.startFrame ?? 0
}

/**
 * A pair such as { x: 3, y: 4 } crosses as [3, 4]; other values pass as they are.
 */
function plainValue(value: unknown): unknown {
  return typeof value === 'object' && isDrivenValue(value) && typeof value !== 'number'
    ? [value.x, value.y]
    : value
}

function isKey(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number'
}
