import { motionPresetSlots } from '@/animation/presets/apply-presets'
import { evaluateLane } from '@/animation/values/interpolation'
import { firstOf, lastOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { isIn3D, itemEnd } from '@/document/core/item-rules'
import { transitionSpan } from '@/document/core/transition-rules'
import type {
  Composition,
  ItemKeyframes,
  Keyframe,
  TextItem,
  TimelineItem,
  VectorLane,
} from '@/document/records'
import { compositionInstances, nestedLayerEntries } from '../perception/composition-instances'
import type { ReviewTimeline } from '../records'
import { staggerSpans } from './motion/activity'

type LandingView = Pick<ReviewTimeline, 'items' | 'keyframes' | 'transitions' | 'fps'>

/** A timeline frame on which a layer comes to rest or is pressed. */
export interface LayerLanding {
  itemId: string
  frame: number
}

/** An entrance is over by then; later moves are no part of it. */
const SETTLE_WINDOW_SECONDS = 2
/** The share of the way that a layer may still have to go when it looks settled. */
const SETTLE_SHARE = 0.02

/** A press goes down to less than this share of the size, and is back within as much time. */
const PRESS_DIP = 0.98
const PRESS_SECONDS = 0.6
const PRESS_TOLERANCE = 0.01

/**
 * Where a sound can strike with a layer, in timeline frames; null when the layer is gone. `frame` is null when nothing
 * brings the layer in.
 */
export function findLayerLanding(
  view: ReviewTimeline,
  itemId: string,
  event: 'land' | 'start' | 'end',
): { frame: number | null; startFrame: number } | null {
  const own = view.items.find(({ id }) => id === itemId)
  if (own) return landingOf(own, view, event)
  const nested = nestedLayerEntries(view.items, view.compositionById).find(({ item }) => item.id === itemId)
  if (!nested) return null
  const { item, instance } = nested
  const { composition, offset, window } = instance
  const layer = composition.items.find(({ id }) => id === itemId)!
  const inside = landingOf(layer, landingView(composition, view.fps), event)
  const frame = inside.frame === null ? null : inside.frame + offset
  const isSeen = frame !== null && frame >= window[0] && frame <= window[1]
  return { frame: isSeen ? frame : null, startFrame: Math.max(item.from, window[0]) }
}

/** All that a sound could strike with, wherever it is seen. */
export function timelineLandings(view: ReviewTimeline): LayerLanding[] {
  const placed = [
    { inside: view as LandingView, offset: 0, window: [0, Number.POSITIVE_INFINITY] as const },
    ...compositionInstances(view.items, view.compositionById).map(({ composition, offset, window }) => {
      return { inside: landingView(composition, view.fps), offset, window }
    }),
  ]
  return placed.flatMap(({ inside, offset, window: [start, end] }) =>
    inside.items
      .filter((item) => !item.hidden && item.type !== 'audio')
      .flatMap((item) => {
        const landing = landingFrame(item, inside)
        const frames = [...(landing === null ? [] : [landing]), ...pressFrames(item, inside)]
        return frames.map((frame): LayerLanding => ({ itemId: item.id, frame: frame + offset }))
      })
      .filter(({ frame }) => frame >= start && frame <= end),
  )
}

/** The frames on which a button goes down and comes up again. */
function pressFrames(
  layer: Pick<TimelineItem, 'id' | 'from'>,
  { keyframes, fps }: Pick<LandingView, 'keyframes' | 'fps'>,
): number[] {
  const own = keyframes.find(({ itemId }) => itemId === layer.id)
  const lane = own?.properties.find(({ property }) => property === 'width' || property === 'layerScale')
  const keys = (lane?.keyframes ?? []).toSorted((a, b) => a.frame - b.frame)
  return keys.flatMap((key, index) => {
    const [down, up] = [keys[index + 1], keys[index + 2]]
    if (!down || !up || up.frame - key.frame > PRESS_SECONDS * fps) return []
    const size = Number(key.value)
    const isBack = Math.abs(Number(up.value) - size) <= Math.abs(size) * PRESS_TOLERANCE
    return Number(down.value) < size * PRESS_DIP && isBack ? [layer.from + key.frame] : []
  })
}

/** The timeline frame at which a layer has come to rest; null when nothing brings it in. */
function landingFrame(layer: TimelineItem, view: LandingView): number | null {
  const { items, keyframes, transitions, fps } = view
  const own = keyframes.find(({ itemId }) => itemId === layer.id) ?? { itemId: layer.id, properties: [] }
  const landings = [
    ...entranceArrivals(own, layer.durationInFrames, fps).map((arrival) => layer.from + arrival),
    ...motionPresetSlots(layer, own)
      .filter(({ slot }) => slot === 'in')
      .map(({ toFrame }) => toFrame),
  ]
  const cameraRest = layer.type === 'camera' ? null : cameraRigLanding(view)
  if (cameraRest !== null && layer.from < cameraRest && isIn3D(layer)) landings.push(cameraRest)
  if (layer.fadeIn) landings.push(layer.from + secondsToFrames(layer.fadeIn, fps))
  if (layer.type === 'text') landings.push(...textArrivals(layer))
  const matte = items.find(({ id }) => id === layer.trackMatte?.itemId)
  // A matte of its own would not bring this layer in.
  const revealed = matte ? landingFrame({ ...matte, trackMatte: undefined }, view) : null
  if (revealed !== null && revealed > layer.from && revealed < itemEnd(layer)) landings.push(revealed)
  for (const { leftClipId, rightClipId, durationInFrames, alignment } of transitions) {
    const left = rightClipId === layer.id && items.find(({ id }) => id === leftClipId)
    if (left) landings.push(transitionSpan(left, layer, durationInFrames, alignment).rightFrame)
  }
  return landings.length > 0 ? Math.max(...landings) : null
}

/** When the last unit of a text is in place that animators bring in one after another. */
function textArrivals(layer: TextItem): number[] {
  const middle = layer.from + layer.durationInFrames / 2
  return staggerSpans(layer)
    .filter(([start]) => start < middle)
    .map(([, end]) => Math.ceil(end))
}

/** Where the turns of what carries a camera are over. */
function cameraRigLanding({ items, keyframes }: LandingView): number | null {
  const rigIds = items.flatMap(({ type, transformParent }) =>
    type === 'camera' && transformParent ? [transformParent.parentItemId] : [],
  )
  const ends = items
    .filter(({ id }) => rigIds.includes(id))
    .flatMap(({ id, from }) => {
      const own = keyframes.find(({ itemId }) => itemId === id)
      const turns = (own?.properties ?? []).filter(({ property }) => property.startsWith('rotation'))
      return turns.flatMap((lane) => lane.keyframes.map(({ frame }) => from + frame))
    })
  return ends.length > 0 ? Math.max(...ends) : null
}

function landingView({ items, keyframes = [], transitions = [] }: Composition, fps: number): LandingView {
  return { items, keyframes, transitions, fps }
}

function landingOf(
  layer: TimelineItem,
  view: LandingView,
  event: 'land' | 'start' | 'end',
): { frame: number | null; startFrame: number } {
  const startFrame = layer.from
  if (event === 'start') return { frame: startFrame, startFrame }
  return { frame: event === 'end' ? itemEnd(layer) : landingFrame(layer, view), startFrame }
}

/** When each moving value of the layer arrives, in frames of the layer; only moves of its first half count. */
function entranceArrivals(
  { properties, vectorProperties = [] }: ItemKeyframes,
  length: number,
  fps: number,
): number[] {
  const lanes = [
    ...properties.filter(({ property }) => property !== 'volume').map(({ keyframes }) => keyframes),
    ...vectorProperties.flatMap(splitVectorLane),
  ]
  return lanes
    .filter((keys) => keys.every(({ value }) => typeof value === 'number'))
    .flatMap((keys) => settleOf(keys, fps) ?? [])
    .filter(({ start }) => start < length / 2)
    .map(({ arrival }) => arrival)
}

function splitVectorLane({ keyframes }: VectorLane): Keyframe[][] {
  return (['x', 'y'] as const).map((axis) =>
    keyframes.map(({ id, frame, easing, easingConfig, value }) => {
      return { id, frame, easing, ...(easingConfig && { easingConfig }), value: value[axis] }
    }),
  )
}

/** The first move of a value: it is over at the first frame at which the value reaches its goal or passes it. */
function settleOf(keys: readonly Keyframe[], fps: number): { start: number; arrival: number } | null {
  const sorted = keys.toSorted((a, b) => a.frame - b.frame)
  const moved = sorted.findIndex(({ value }) => value !== firstOf(sorted).value)
  if (moved < 1) return null
  const departure = sorted[moved - 1]!
  // What follows a rest is another move, such as the way out of a short title.
  const rest = sorted.find(({ value }, at) => at >= moved && value === sorted[at + 1]?.value)
  const latest = Math.min(
    departure.frame + SETTLE_WINDOW_SECONDS * fps,
    rest?.frame ?? Number.POSITIVE_INFINITY,
  )
  const goal = lastOf(sorted.filter(({ frame }) => frame <= latest))
  if (goal === departure || goal.value === departure.value) return null
  const distance = Number(departure.value) - Number(goal.value)
  for (let frame = Math.ceil(departure.frame); frame <= goal.frame; frame++) {
    const left = evaluateLane(sorted, frame, 0, fps) - Number(goal.value)
    const isThere =
      Math.abs(left) <= Math.abs(distance) * SETTLE_SHARE || Math.sign(left) !== Math.sign(distance)
    if (isThere) return { start: departure.frame, arrival: frame }
  }
  return { start: departure.frame, arrival: goal.frame }
}
