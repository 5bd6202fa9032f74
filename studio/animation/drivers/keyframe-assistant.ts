import type { Point } from '@/base/geometry'
import { distanceBetween } from '@/base/geometry'
import { endsOf, lookUp } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { seededRandom } from '@/base/seeded-random'
import { byFrame } from '@/document/core/keyframe-edits'
import type {
  DiscreteKeyframe,
  Keyframe,
  SpatialTangents,
  TemporalEase,
  VectorKeyframe,
  VectorValue,
} from '@/document/records'
import type { Lane } from '../records'
import { evaluateLane, interpolateLane } from '../values/interpolation'
import { reversedEasing } from './reversed-easing'
import { resolveSpatialHandles } from './spatial-tangents'

export type KeyframeAssistant =
  | { type: 'time-reverse' | 'exponential-scale' }
  /** In units of the property. */
  | { type: 'smooth'; tolerance: number }
  | {
      type: 'wiggle'
      /** New keys a second. */
      frequency: number
      /** In units of the property. */
      magnitude: number
      noise?: 'smooth' | 'jagged'
      dimensions?: 'independent' | 'same'
      seed?: number
    }

type AssistantRefusal =
  'too-few-keys' | 'splits-roving' | 'not-numeric' | 'nothing-to-change' | 'scale-only' | 'scale-crosses-zero'

export type AssistantResult =
  | { ok: true; keyframes: Lane['keyframes']; added: number; removed: number }
  | { ok: false; reason: AssistantRefusal }

interface AssistantOptions {
  fps: number
  newId(): string
  /** Of a number. */
  limits?: readonly [low: number, high: number]
}

type NumericKey = Keyframe | VectorKeyframe

/** A lane of numbers or points, with its value at any frame. */
interface NumericLane {
  kind: 'scalar' | 'vector'
  property: string
  keys: readonly NumericKey[]
  fps: number
}

/** Places of the first and last key that are worked on. */
interface KeyRange {
  first: number
  last: number
}

/** By which a curve may miss the one that it stands for. */
const SAME_VALUE = 1e-3
const ROUNDING = 1e-6
const INFLUENCE = 100 / 3

/** Frames that are looked at before others may get their turn. */
const FRAMES_A_STEP = 64
const KEYS_A_STEP = 64

type Steps<Result> = Generator<void, Result>

/** Works over the keys of a lane between two frames of the clip, and answers the whole lane. */
export function* assistLaneInSteps(
  lane: Lane,
  { from, to }: { from: number; to: number },
  assistant: KeyframeAssistant,
  options: AssistantOptions,
): Steps<AssistantResult> {
  const keys = lane.keyframes as readonly (NumericKey | DiscreteKeyframe)[]
  const range = {
    first: keys.findIndex(({ frame }) => frame >= from && frame <= to),
    last: keys.findLastIndex(({ frame }) => frame >= from && frame <= to),
  }
  if (range.first < 0 || range.last <= range.first) return refuse('too-few-keys')
  const ends = [keys[range.first]!, keys[range.last]!]
  if (ends.some(isRoving)) return refuse('splits-roving')
  const numeric = numericLaneOf(lane, options.fps)
  if (assistant.type === 'time-reverse') return yield* reverseKeys(lane, numeric, range, options)
  if (!numeric) return refuse('not-numeric')
  switch (assistant.type) {
    case 'smooth':
      return yield* smoothKeys(numeric, range, Math.max(0, assistant.tolerance))
    case 'wiggle':
      return yield* wiggleKeys(numeric, range, assistant, options)
    case 'exponential-scale':
      return yield* scaleKeys(numeric, range, options)
  }
}

function refuse(reason: AssistantRefusal): AssistantResult {
  return { ok: false, reason }
}

function numericLaneOf(lane: Lane, fps: number): NumericLane | null {
  if (lane.kind === 'discrete') return null
  if (lane.kind === 'scalar' && lane.keyframes.some(({ value }) => typeof value !== 'number')) return null
  return { kind: lane.kind, property: lane.property, keys: lane.keyframes, fps }
}

function valueAt({ kind, property, keys, fps }: NumericLane, frame: number): Point {
  if (kind === 'scalar') return { x: evaluateLane(keys as Keyframe[], frame, 0, fps), y: 0 }
  return interpolateLane(property as 'position', keys as VectorKeyframe[], frame, { x: 0, y: 0 }, fps)
}

function pointOf({ value }: NumericKey): Point {
  return typeof value === 'object' ? value : { x: Number(value), y: 0 }
}

/** The key with another value; a point keeps its depth. */
function withValue(
  lane: NumericLane,
  key: Omit<NumericKey, 'value'> & { value?: unknown },
  { x, y }: Point,
): NumericKey {
  const value = lane.kind === 'scalar' ? x : { ...(key.value as VectorValue | undefined), x, y }
  return { ...key, value } as NumericKey
}

function linearKey(lane: NumericLane, id: string, frame: number, value: Point): NumericKey {
  return withValue(lane, { id, frame, easing: 'linear' }, value)
}

function* reverseKeys(
  lane: Lane,
  numeric: NumericLane | null,
  range: KeyRange,
  { newId, fps }: AssistantOptions,
): Steps<AssistantResult> {
  const keys = lane.keyframes as readonly (NumericKey | DiscreteKeyframe)[]
  const inside = keys.slice(range.first, range.last + 1)
  const [{ frame: start }, { frame: end }] = endsOf(inside)
  // The way that now starts here ended here before; of a run of roving keys its first one rules.
  let ruling: NumericKey | DiscreteKeyframe | undefined
  const mirrored: typeof inside = []
  for (const [at, key] of inside.entries()) {
    if (at % KEYS_A_STEP === 0) yield
    const moved = { ...key, frame: start + end - key.frame }
    if ('easing' in moved) {
      const eased = (ruling ?? inside.at(-1)) as NumericKey
      const { easing, easingConfig } = ruling ? reversedEasing(eased) : eased
      mirrored.push(turnedKey(moved, easing, easingConfig))
    } else mirrored.push(moved)
    if (!isRoving(key)) ruling = key
  }
  mirrored.reverse()
  const before = keys.slice(0, range.first)
  const after = keys.slice(range.last + 1)
  const reversed = [...before, ...mirrored.sort(byFrame), ...after]
  if (!numeric) return { ok: true, keyframes: reversed as Lane['keyframes'], added: 0, removed: 0 }

  const joined = matchNeighbours(numeric, reversed as NumericKey[], range)
  const exact = (frame: number) => valueAt(numeric, start + end - frame)
  const baked = yield* bakeDepartures({ ...numeric, keys: joined, fps }, { start, end }, exact, newId)
  return { ok: true, keyframes: baked as Lane['keyframes'], added: baked.length - keys.length, removed: 0 }
}

function turnedKey(
  { easingConfig: _config, temporalEase, ...key }: NumericKey,
  easing: Keyframe['easing'],
  easingConfig: Keyframe['easingConfig'],
): NumericKey {
  const spatial = 'spatial' in key ? key.spatial : undefined
  return {
    ...key,
    easing,
    ...(easingConfig && { easingConfig }),
    ...(temporalEase && { temporalEase: easeOf(temporalEase.out, temporalEase.in) }),
    ...(spatial && { spatial: tangentsOf(spatial, spatial.outTangent, spatial.inTangent) }),
  } as NumericKey
}

function easeOf(arriving: TemporalEase['in'], leaving: TemporalEase['out']): TemporalEase {
  return { ...(arriving && { in: arriving }), ...(leaving && { out: leaving }) }
}

function tangentsOf(
  { inTangent: _in, outTangent: _out, ...rest }: SpatialTangents,
  inTangent: SpatialTangents['inTangent'],
  outTangent: SpatialTangents['outTangent'],
): SpatialTangents {
  return { ...rest, ...(inTangent && { inTangent }), ...(outTangent && { outTangent }) }
}

/** The ways into and out of the range keep their timing, and lead to the values that stand there now. */
function matchNeighbours(
  lane: NumericLane,
  reversed: readonly NumericKey[],
  { first, last }: KeyRange,
): NumericKey[] {
  const keys = [...reversed]
  const oldFirst = lane.keys[first]!
  const oldLast = lane.keys[last]!
  const newFirst = keys[first]!
  const newLast = keys[last]!
  keys[first] = withEase(newFirst, easeOf(oldFirst.temporalEase?.in, newFirst.temporalEase?.out))
  keys[last] = withEase(newLast, easeOf(newLast.temporalEase?.in, oldLast.temporalEase?.out))
  if (lane.property !== 'position') return keys
  const previous = keys[first - 1] as VectorKeyframe | undefined
  const next = keys[last + 1] as VectorKeyframe | undefined
  const start = keys[first] as VectorKeyframe
  const stop = keys[last] as VectorKeyframe
  if (start.spatial || previous?.spatial) {
    const arriving = previous && halfWay(start, previous, previous.spatial?.outTangent)
    keys[first] = {
      ...start,
      spatial: tangentsOf({ tangentMode: 'broken' }, arriving, start.spatial?.outTangent),
    }
  }
  if (stop.spatial || next?.spatial) {
    const leaving = next && halfWay(stop, next, next.spatial?.inTangent)
    keys[last] = { ...stop, spatial: tangentsOf({ tangentMode: 'broken' }, stop.spatial?.inTangent, leaving) }
  }
  return keys
}

/** From a key half the way to the facing handle of its neighbour. */
function halfWay(
  key: VectorKeyframe,
  neighbour: VectorKeyframe,
  handle: Point = { x: 0, y: 0 },
): VectorValue {
  return {
    x: (neighbour.value.x + handle.x - key.value.x) / 2,
    y: (neighbour.value.y + handle.y - key.value.y) / 2,
  }
}

function withEase({ temporalEase: _old, ...key }: NumericKey, temporalEase: TemporalEase): NumericKey {
  return { ...key, ...((temporalEase.in || temporalEase.out) && { temporalEase }) } as NumericKey
}

/** Keys on every frame of the ways that miss the exact values. */
function* bakeDepartures(lane: NumericLane, ...exact: ExactValues): Steps<NumericKey[]> {
  const drawn: NumericKey[] = []
  let keys: NumericKey[] = []
  let first = 0
  for (const [at, key] of lane.keys.entries()) {
    keys.push(key)
    const next = lane.keys[at + 1]
    const sharesMoment = [keys.at(-2), next].some((beside) => beside?.frame === key.frame)
    // Most ways don't change each other: only roving keys, and those of one moment, stay together.
    if (next && (keys.length < first + 2 || isRoving(key) || sharesMoment)) continue
    keys = yield* bakeTogether({ ...lane, keys }, first, ...exact)
    // The first key of a lane is drawn unlike others, so one more stays before the next way.
    for (const done of keys.splice(0, keys.length - 2)) drawn.push(done)
    first = 1
  }
  return [...drawn, ...keys]
}

type ExactValues = [
  range: { start: number; end: number },
  valueAt: (frame: number) => Point,
  newId: () => string,
]

/** The same for ways that may change each other, from the key at the place `first` on. */
function* bakeTogether(
  lane: NumericLane,
  first: number,
  ...[{ start, end }, exact, newId]: ExactValues
): Steps<NumericKey[]> {
  let keys = [...lane.keys]
  const baked = new Set<string>()
  let checked = first
  for (;;) {
    const current = { ...lane, keys }
    const departs = function* (key: NumericKey, index: number): Steps<boolean> {
      const next = keys[index + 1]
      if (!next || key.frame < start || next.frame > end || baked.has(key.id)) return false
      for (let frame = Math.ceil(key.frame); frame <= next.frame; frame++) {
        // On its own frame a later key of the same moment speaks.
        if (frame === next.frame && frame !== end) break
        if (frame % FRAMES_A_STEP === 0) yield
        if (distanceBetween(valueAt(current, frame), exact(frame)) > SAME_VALUE) return true
      }
      return false
    }
    let at = checked
    while (at < keys.length && !(yield* departs(keys[at]!, at))) at++
    if (at === keys.length) return keys
    const from = keys[at]!
    const to = keys[at + 1]!
    baked.add(from.id)
    const between: NumericKey[] = []
    for (let frame = Math.floor(from.frame) + 1; frame < to.frame; frame++) {
      if (frame % FRAMES_A_STEP === 0) yield
      const value = exact(frame)
      const isFlat =
        distanceBetween(value, exact(frame - 1)) === 0 && distanceBetween(value, exact(frame + 1)) === 0
      if (isFlat) continue
      const key = linearKey(lane, newId(), frame, value)
      baked.add(key.id)
      between.push(key)
    }
    keys = [...keys.slice(0, at), straightOut(from), ...between, straightIn(to), ...keys.slice(at + 2)]
    checked = at + 1 + between.length
    // A run of roving keys is one move: what is baked in its middle changes its beginning.
    if (isRoving(from)) for (checked = at; isRoving(keys[checked]!); ) checked--
  }
}

function isRoving(key: NumericKey | DiscreteKeyframe): boolean {
  return 'roving' in key && key.roving === true
}

function straightOut({ easingConfig: _config, ...key }: NumericKey): NumericKey {
  const linear = withEase({ ...key, easing: 'linear' } as NumericKey, easeOf(key.temporalEase?.in, undefined))
  if (!('spatial' in linear) || !linear.spatial) return linear
  return { ...linear, spatial: tangentsOf({ tangentMode: 'broken' }, linear.spatial.inTangent, undefined) }
}

function straightIn(key: NumericKey): NumericKey {
  const linear = withEase(key, easeOf(undefined, key.temporalEase?.out))
  if (!('spatial' in linear) || !linear.spatial) return linear
  return { ...linear, spatial: tangentsOf({ tangentMode: 'broken' }, undefined, linear.spatial.outTangent) }
}

/** The fewest of the keys that still draw the curve. */
function* smoothKeys(
  lane: NumericLane,
  { first, last }: KeyRange,
  tolerance: number,
): Steps<AssistantResult> {
  const { keys } = lane
  let lost = keys.slice(first + 1, last).map((_, at) => first + 1 + at)
  let kept = [first, last]
  let added: ReadonlySet<number> = new Set(kept)
  const start = Math.ceil(keys[first]!.frame)
  const wanted: Point[] = []
  for (let frame = start; frame <= keys[last]!.frame; frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    wanted.push(valueAt(lane, frame))
  }
  // The kept keys as they are drawn, and the frame that each stretch misses by most, by the place of the key it begins at.
  const drawn = new Map<number, NumericKey>()
  const worst = new Map<number, number | undefined>()
  while (lost.length > 0) {
    // What lies between two keys hangs on them alone, but their speed on the keys beside them.
    const isNew = kept.map((place) => added.has(place))
    const isBesideNew = kept.map((_, at) => isNew[at - 1] || isNew[at] || isNew[at + 1])
    for (const [at, place] of kept.entries()) {
      if (at % KEYS_A_STEP === 0) yield
      if (!isBesideNew[at]) continue
      const isEnd = place === first || place === last
      drawn.set(place, isEnd ? keys[place]! : flowingKey(lane, kept.slice(at - 1, at + 2)))
    }
    for (const [at, place] of kept.slice(0, -1).entries()) {
      if (!isBesideNew[at] && !isBesideNew[at + 1]) continue
      const stretch = { ...lane, keys: [lookUp(drawn, place), lookUp(drawn, kept[at + 1]!)] }
      const wantedAt = (frame: number) => wanted[frame - start]!
      worst.set(place, yield* worstFrame(stretch, wantedAt, tolerance))
    }
    const departing = kept.map((place) => worst.get(place)).filter((frame) => frame !== undefined)
    if (departing.length === 0) {
      const keyframes = [
        ...keys.slice(0, first),
        ...kept.map((at) => lookUp(drawn, at)),
        ...keys.slice(last + 1),
      ]
      return { ok: true, keyframes: keyframes as Lane['keyframes'], added: 0, removed: lost.length }
    }
    added = new Set(nearestKeys(keys, lost, departing))
    lost = lost.filter((at) => !added.has(at))
    kept = [...kept, ...added].sort((one, other) => one - other)
  }
  return refuse('nothing-to-change')
}

/** The frame between the two keys of a lane that misses its value by most, where that is too much. */
function* worstFrame(
  stretch: NumericLane,
  wantedAt: (frame: number) => Point,
  tolerance: number,
): Steps<number | undefined> {
  const [from, to] = stretch.keys as [NumericKey, NumericKey]
  let worst: number | undefined
  let most = tolerance + ROUNDING
  for (let frame = Math.ceil(from.frame); frame < to.frame; frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    const wanted = wantedAt(frame)
    const drawn = valueAt(stretch, frame)
    // Far cheaper than the distance, and never less.
    if (Math.abs(wanted.x - drawn.x) + Math.abs(wanted.y - drawn.y) <= most) continue
    const departure = distanceBetween(wanted, drawn)
    if (departure <= most) continue
    most = departure
    worst = frame
  }
  return worst
}

/** Of the keys at these places the nearest to each frame; places and frames stand in order. */
function nearestKeys(
  keys: readonly NumericKey[],
  places: readonly number[],
  frames: readonly number[],
): number[] {
  let at = 0
  const distance = (index: number, frame: number) => Math.abs(keys[places[index]!]!.frame - frame)
  return frames.map((frame) => {
    while (at + 1 < places.length && distance(at + 1, frame) < distance(at, frame)) at++
    return places[at]!
  })
}

/** The middle one of three keys; the curve runs through it without a corner. */
function flowingKey(lane: NumericLane, places: readonly number[]): NumericKey {
  const [previous, key, next] = places.map((at) => lane.keys[at]!) as [NumericKey, NumericKey, NumericKey]
  const handle = { influence: INFLUENCE, speed: speedThrough(previous, key, next, lane) }
  const { easingConfig: _config, ...rest } = key
  const flowing = { ...rest, easing: 'linear', temporalEase: { in: handle, out: handle } } as NumericKey
  if (lane.kind === 'scalar') return flowing
  const { roving: _roving, spatial: _spatial, ...fixed } = flowing as VectorKeyframe
  if (lane.property !== 'position') return fixed
  const smooth: VectorKeyframe = { ...fixed, spatial: { tangentMode: 'smooth' } }
  const beside = [previous, smooth, next] as VectorKeyframe[]
  return { ...smooth, spatial: resolveSpatialHandles(beside, key.id) }
}

/** Units a second; a number that turns round stands still for a moment. */
function speedThrough(
  previous: NumericKey,
  key: NumericKey,
  next: NumericKey,
  { kind, fps }: NumericLane,
): number {
  const [before, at, after] = mapTuple([previous, key, next], pointOf)
  if (kind === 'scalar' && (at.x - before.x) * (after.x - at.x) <= 0) return 0
  return (distanceBetween(before, after) * fps) / Math.max(1, next.frame - previous.frame)
}

function* wiggleKeys(
  lane: NumericLane,
  { first, last }: KeyRange,
  { frequency, magnitude, noise, dimensions, seed = 0 }: Extract<KeyframeAssistant, { type: 'wiggle' }>,
  { fps, newId, limits }: AssistantOptions,
): Steps<AssistantResult> {
  const start = lane.keys[first]!.frame
  const end = lane.keys[last]!.frame
  const spacing = fps / frequency
  const random = seededRandom(seed + nameSeed(lane.property))
  const offset = () => (random() * 2 - 1) * magnitude
  const taken = new Set(lane.keys.map(({ frame }) => Math.round(frame)))
  const added: NumericKey[] = []
  for (let count = 1; start + count * spacing < end; count++) {
    const frame = Math.round(start + count * spacing)
    if (frame <= start || frame >= end || taken.has(frame)) continue
    taken.add(frame)
    yield
    const { x, y } = valueAt(lane, frame)
    const dx = offset()
    const dy = lane.kind === 'scalar' ? 0 : dimensions === 'same' ? dx : offset()
    const [low, high] = limits ?? [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
    const moved = lane.kind === 'scalar' ? Math.min(high, Math.max(low, x + dx)) : x + dx
    const key = linearKey(lane, newId(), frame, { x: moved, y: y + dy })
    added.push(noise === 'smooth' ? { ...key, easing: 'ease-in-out-sine' } : key)
  }
  const keyframes = [...lane.keys, ...added].sort(byFrame) as Lane['keyframes']
  return { ok: true, keyframes, added: added.length, removed: 0 }
}

/** One seed moves each property in its own way. */
function nameSeed(property: string): number {
  return [...property].reduce((sum, letter) => Math.imul(sum, 31) + letter.charCodeAt(0), 7)
}

/** Grows by the same factor on every frame, which looks like an even zoom. */
function* scaleKeys(
  lane: NumericLane,
  { first, last }: KeyRange,
  { newId }: AssistantOptions,
): Steps<AssistantResult> {
  if (lane.kind !== 'vector' || lane.property !== 'scale') return refuse('scale-only')
  const start = lane.keys[first]!
  const end = lane.keys[last]!
  const from = pointOf(start)
  const to = pointOf(end)
  const crossesZero = (['x', 'y'] as const).some(
    (axis) => from[axis] !== to[axis] && from[axis] * to[axis] <= 0,
  )
  if (crossesZero) return refuse('scale-crosses-zero')
  const grown = (axis: 'x' | 'y', progress: number) =>
    from[axis] === to[axis] ? from[axis] : from[axis] * (to[axis] / from[axis]) ** progress
  const between: NumericKey[] = []
  for (let frame = Math.floor(start.frame) + 1; frame < end.frame; frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    const progress = (frame - start.frame) / (end.frame - start.frame)
    between.push(linearKey(lane, newId(), frame, { x: grown('x', progress), y: grown('y', progress) }))
  }
  const keyframes = [
    ...lane.keys.slice(0, first),
    straightOut(start),
    ...between,
    straightIn(end),
    ...lane.keys.slice(last + 1),
  ] as Lane['keyframes']
  return { ok: true, keyframes, added: between.length, removed: last - first - 1 }
}
