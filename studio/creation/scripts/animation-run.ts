import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { baseValueOf, valueAtFrame } from '@/animation/values/interpolation'
import type { Rect } from '@/base/geometry'
import { lengthInFrames } from '@/base/seconds-to-frames'
import type { Canvas, ItemKeyframes, TimelineItem } from '@/document/records'
import { layerKeyframes } from '@/executor/edits/scene/script-compositions'
import type { SceneComposition, SceneKeyframe, SceneLayer, ScriptScene } from '@/executor/records'
import type { PlanIssue } from '../records'
import type { PlanCall } from './call-schema'
import type { PlanNode } from './plan-schema'

/** The layers of one scene while its calls animate them. */
export interface AnimationRun extends SceneMotion {
  canvas: Canvas
  /** Calls change the items in place, and add layers of their own. */
  layers: SceneLayer[]
  /** What its precomps play, already animated. */
  compositions: readonly SceneComposition[]
  /** By node, in canvas px from the top left. */
  boxes: ReadonlyMap<string, Rect>
  nodeById: ReadonlyMap<string, PlanNode>
  newItemId(node: string): string
  /** Of a node, or of a layer that was there before. */
  layerIdOf(name: string): string
  issues: PlanIssue[]
  /** By key, the call that made it. */
  origins: Map<SceneKey, KeyOrigin>
}

export type SceneMotion = Pick<
  ScriptScene,
  'keyframes' | 'vectorKeyframes' | 'discreteKeyframes' | 'behaviours'
>

export type SceneKey = SceneMotion['keyframes' | 'vectorKeyframes' | 'discreteKeyframes'][number]

export interface KeyOrigin {
  index: number
  /** As messages name the call. */
  call: string
}

/** Says why a call cannot be honoured; the others go on. */
export class PlanRefusal extends Error {
  override name = 'PlanRefusal'
}

export function refuseCall(message: string): never {
  throw new PlanRefusal(message)
}

/** Frames of the layer. */
export interface CallWindow {
  start: number
  end: number
}

const DEFAULT_SECONDS: { [Recipe in PlanCall['recipe']]?: number } = {
  fadeIn: 0.5,
  fadeOut: 0.5,
  slideIn: 0.6,
  slideOut: 0.5,
  pop: 0.5,
  drawOn: 1,
  zoom: 1,
  highlight: 0.4,
  underline: 0.4,
  click: 0.8,
  callout: 0.5,
  color: 0.5,
  fontAxis: 1,
  count: 1.5,
  along: 2,
  typewriter: 1.5,
  cameraFlight: 3,
  orbit: 4,
  rackFocus: 1,
  dollyZoom: 2,
  turntable: 4,
}

/** Seconds that the call lasts where it doesn't say. */
export function defaultSeconds(recipe: PlanCall['recipe']): number {
  return DEFAULT_SECONDS[recipe] ?? 1
}

/** When the call moves the layer; `fromEnd` for those that end with it. */
export function callWindow(
  { canvas }: Pick<AnimationRun, 'canvas'>,
  { recipe, at, duration }: Pick<PlanCall, 'recipe' | 'at' | 'duration'>,
  item: TimelineItem,
  { fromEnd = false, seconds = defaultSeconds(recipe) }: { fromEnd?: boolean; seconds?: number } = {},
): CallWindow {
  const { fps } = canvas
  const length = lengthInFrames(duration ?? seconds, fps)
  const last = item.durationInFrames - 1
  const free = fromEnd ? Math.max(0, last - length) : 0
  const start = at === undefined ? free : Math.round(at * fps - item.from)
  if (at !== undefined && (start < 0 || start >= last)) {
    const span = `${sceneTime(item.from, fps)} to ${sceneTime(item.from + last, fps)}`
    refuseCall(`${recipe} at ${at} s is outside “${item.label}” (${span}).`)
  }
  return { start, end: Math.min(last, start + length) }
}

export function sceneTime(frame: number, fps: number): string {
  return `${Number((frame / fps).toFixed(2))} s`
}

/** The layer that stands for the node itself. */
export function ownLayer({ layers }: Pick<AnimationRun, 'layers'>, node: string): SceneLayer | undefined {
  return layers.find((layer) => layer.node === node)
}

/** Where the node is no container its own layer, else that and all it holds. */
export function drawnLayers({ layers }: AnimationRun, node: string): SceneLayer[] {
  const inside = new Set([node])
  for (const layer of layers) if (layer.parent && inside.has(layer.parent)) inside.add(layer.node)
  return layers.filter((layer) => inside.has(layer.node))
}

export function addKey(
  run: AnimationRun,
  { id }: TimelineItem,
  key: Omit<SceneKeyframe, 'itemId' | 'easing'> & { easing?: EasingId },
): void {
  run.keyframes.push({ itemId: id, easing: 'linear', ...key })
}

/** From one value to another over the window. */
export function addMove(
  run: AnimationRun,
  item: TimelineItem,
  property: string,
  { start, end }: CallWindow,
  [from, to]: readonly [number | string, number | string],
  easing: Pick<SceneKeyframe, 'easing' | 'easingConfig'> = { easing: 'ease-in-out' },
): void {
  addKey(run, item, { property, frame: start, value: from, ...easing })
  addKey(run, item, { property, frame: end, value: to })
}

export function restingValue({ canvas }: AnimationRun, item: TimelineItem, property: string): number {
  return Number(baseValueOf(item, property, canvas) ?? 0)
}

/** With the keys that the layer has by now. */
export function valueAt(run: AnimationRun, item: TimelineItem, property: string, frame: number): number {
  return keyedValue(run, item, property, frame, restingValue(run, item, property))
}

/** The same where only the caller knows the resting number or colour. */
export function keyedValue<Value extends number | string>(
  run: AnimationRun,
  { id }: TimelineItem,
  property: string,
  frame: number,
  resting: Value,
): Value {
  const lane = keyframesOf(run, id).properties.find((entry) => entry.property === property)
  return lane ? valueAtFrame(property, lane.keyframes, frame, resting, run.canvas.fps) : resting
}

/** The layer's keys as the preset engine reads them. */
export function keyframesOf(run: SceneMotion, itemId: string): ItemKeyframes {
  return layerKeyframes(itemId, { ...run, expressions: [] }) ?? { itemId, properties: [] }
}
