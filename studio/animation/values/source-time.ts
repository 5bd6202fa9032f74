import { endsOf } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import { playedTiming } from '@/document/core/source-window'
import type { Extrapolation, ItemKeyframes, Keyframe, TimelineItem } from '@/document/records'
import { timecodeText } from '@/document/values/timecode'
import type { RenderSpan } from '../records'
import { evaluateLane, interpolateKeyPair, propertyKeysOf } from './interpolation'
import { lastKeyAt } from './key-search'

export interface SourceTimeRequest {
  /** From the clip's start. */
  localFrame: number
  timelineFps: number
  sourceFps: number
  /** Source frames, as `reverseSourceEnd`. */
  sourceStart?: number
  speed?: number
  isReversed?: boolean
  reverseSourceEnd?: number
  timeRemapKeyframes?: readonly Keyframe[]
  timeRemapExtrapolation?: Extrapolation
  speedRampKeyframes?: readonly Keyframe[]
  maxSourceTimeSeconds?: number
}

interface DrawnMoment {
  renderSpan?: RenderSpan
  /** Share of a frame. */
  subFrame?: number
  keyframes?: ItemKeyframes
}

/** Of a source frame: what is left of a whole one by its fractions. */
const ROUNDING_SLACK = 1e-6
/** Just before the middle. */
const HALF_FRAME = 0.4999
/** By which the next picture of a film may begin too early, as containers round times. */
const EARLY_SECONDS = 0.002
const SLOWEST = 0.01
const INTEGRAL_STEPS = 16
/** Frames over which the slope at an end of the keys is taken. */
const SLOPE_STEP = 0.001

/** Seconds into the source. Time remap wins over speed keys, and these over the clip's speed. */
export function localFrameToSourceTime(request: SourceTimeRequest): number {
  return hasTimeKeys(request) ? sourceMoment(request) : localFrameToSourceFrame(request) / request.sourceFps
}

/** The exact moment, also between two frames: for sound and blended pictures. */
export function sourceMoment(request: SourceTimeRequest): number {
  const { timeRemapKeyframes, localFrame, timelineFps, timeRemapExtrapolation } = request
  const seconds = timeRemapKeyframes?.length
    ? remappedTime(timeRemapKeyframes, localFrame, timelineFps, timeRemapExtrapolation)
    : sourcePosition(request) / request.sourceFps
  return withinSource(seconds, request)
}

/**
 * The source frame that shows: the one that its sound has reached in the middle of the frame, and between two the earlier
 * one. A clip that was made faster shows the frame that it begins with, as its keys name it.
 */
export function localFrameToSourceFrame(request: SourceTimeRequest): number {
  return shownSource(request).frame
}

/** With the position that the sound has reached, in source frames. */
function shownSource(request: SourceTimeRequest): { frame: number; reached: number } {
  const isKeyed = hasTimeKeys(request)
  const positionAt = (localFrame: number) => {
    const moment = { ...request, localFrame }
    return isKeyed ? sourceMoment(moment) * request.sourceFps : sourcePosition(moment)
  }
  const position = positionAt(request.localFrame)
  const half = positionAt(request.localFrame + HALF_FRAME) - position
  const furthest = isKeyed ? 0.5 : Math.max(0.5, request.sourceFps / request.timelineFps / 2)
  const ahead = Math.max(-furthest, Math.min(half, furthest))
  // Backward, a frame shows until the moment at which it begins.
  const reached = ahead < 0 ? position + 1 + ahead : position + ahead
  const frame = ahead < 0 ? Math.ceil(reached - ROUNDING_SLACK) - 1 : Math.floor(reached + ROUNDING_SLACK)
  return { frame, reached }
}

/** Filled in from a clip and its time lanes. */
export function sourceTimeRequest(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  localFrame: number,
  fps: number,
): SourceTimeRequest {
  const { sourceFps = fps, sourceStart, sourceEnd, sourceDuration, speed } = playedTiming(item)
  return {
    localFrame,
    timelineFps: fps,
    sourceFps,
    sourceStart,
    speed,
    isReversed: item.isReversed,
    reverseSourceEnd: sourceEnd ?? sourceStart + (item.durationInFrames * speed * sourceFps) / fps,
    timeRemapKeyframes: propertyKeysOf(keyframes, 'timeRemap'),
    timeRemapExtrapolation: item.timeRemapExtrapolation,
    speedRampKeyframes: propertyKeysOf(keyframes, 'speedRamp'),
    maxSourceTimeSeconds:
      sourceDuration === undefined ? undefined : Math.max(0, (sourceDuration - 1) / sourceFps),
  }
}

/** Source seconds at a frame of the timeline; undefined outside the clip. */
export function sourceSecondsAt(
  clip: TimelineItem,
  frame: number,
  fps: number,
  keyframes?: ItemKeyframes,
): number | undefined {
  const localFrame = frame - clip.from
  if (localFrame < 0 || localFrame >= clip.durationInFrames) return undefined
  return localFrameToSourceTime(sourceTimeRequest(clip, keyframes, localFrame, fps))
}

export function clipSourceInfoAt(
  clip: TimelineItem,
  localFrame: number,
  fps: number,
  keyframes?: ItemKeyframes,
): { sourceTime: number; sourceFrame: number; timecode: string } {
  const request = sourceTimeRequest(clip, keyframes, localFrame, fps)
  const sourceFrame = localFrameToSourceFrame(request)
  return {
    sourceTime: sourceFrame / request.sourceFps,
    sourceFrame,
    timecode: timecodeText(sourceFrame, request.sourceFps),
  }
}

/** The source frame shown at each frame of the clip. */
export function clipFrameMapping(item: TimelineItem, fps: number, keyframes?: ItemKeyframes): number[] {
  const request = sourceTimeRequest(item, keyframes, 0, fps)
  return Array.from({ length: item.durationInFrames }, (_, localFrame) =>
    localFrameToSourceFrame({ ...request, localFrame }),
  )
}

/** Source seconds of a drawn clip, also past its edges under a transition. */
export function itemSourceTimeAt(
  item: TimelineItem,
  frame: number,
  fps: number,
  { renderSpan, subFrame = 0, keyframes }: DrawnMoment = {},
): number {
  const request = drawnRequest(item, frame + subFrame, fps, renderSpan, keyframes)
  return localFrameToSourceFrame(request) / request.sourceFps
}

/**
 * Source seconds at which a decoder finds the picture of a drawn clip. They lie within the source frame that shows, where
 * the sound has got to: a film without a steady rate has its pictures anywhere.
 */
export function itemPictureTimeAt(
  item: TimelineItem,
  frame: number,
  fps: number,
  { renderSpan, subFrame = 0, keyframes }: DrawnMoment = {},
): number {
  const request = drawnRequest(item, frame + subFrame, fps, renderSpan, keyframes)
  const { frame: shown, reached } = shownSource(request)
  const latest = (shown + 1) / request.sourceFps - EARLY_SECONDS
  return Math.max(shown / request.sourceFps, Math.min(reached / request.sourceFps, latest))
}

/** The exact moment of a drawn clip, also between two frames. */
export function itemSourceMomentAt(
  item: TimelineItem,
  frame: number,
  fps: number,
  renderSpan?: RenderSpan,
  keyframes?: ItemKeyframes,
): number {
  return sourceMoment(drawnRequest(item, frame, fps, renderSpan, keyframes))
}

/** The source frame at a frame of the timeline; for compound clips a frame of the inner timeline. */
export function itemSourceFrameAt(
  item: TimelineItem,
  frame: number,
  fps: number,
  sourceFps: number,
  renderSpan?: RenderSpan,
  keyframes?: ItemKeyframes,
  sourceLengthFrames?: number,
): number {
  const known = item.sourceFps ? item : patchItem(item, { sourceFps })
  return localFrameToSourceFrame({
    ...drawnRequest(known, frame, fps, renderSpan, keyframes),
    maxSourceTimeSeconds:
      sourceLengthFrames === undefined ? undefined : Math.max(0, sourceLengthFrames - 1) / sourceFps,
  })
}

/** Source frames at which a drawn span begins. */
function renderSpanSourceStart(item: TimelineItem, renderSpan: RenderSpan): number {
  return renderSpan.from === item.from ? playedTiming(item).sourceStart : Math.max(0, renderSpan.sourceStart)
}

/** Time lanes count from the clip's own start, and a reversed clip from its own end. */
function drawnRequest(
  item: TimelineItem,
  frame: number,
  fps: number,
  renderSpan: RenderSpan | undefined,
  keyframes: ItemKeyframes | undefined,
): SourceTimeRequest {
  const request = sourceTimeRequest(item, keyframes, frame - item.from, fps)
  if (!renderSpan || hasTimeKeys(request) || item.isReversed) return request
  return {
    ...request,
    localFrame: frame - renderSpan.from,
    sourceStart: renderSpanSourceStart(item, renderSpan),
  }
}

/** Source frames, whole or not. */
function sourcePosition(request: SourceTimeRequest): number {
  const { localFrame, timelineFps, sourceFps, sourceStart = 0, speed = 1, speedRampKeyframes } = request
  const travelled = speedRampKeyframes?.length
    ? speedRampIntegral(speedRampKeyframes, localFrame, timelineFps) -
      speedRampIntegral(speedRampKeyframes, 0, timelineFps)
    : localFrame * speed
  const advanced = (travelled * sourceFps) / timelineFps
  if (!request.isReversed) return sourceStart + advanced
  return Math.max(0, (request.reverseSourceEnd ?? sourceStart) - advanced - 1)
}

function withinSource(seconds: number, { maxSourceTimeSeconds }: SourceTimeRequest): number {
  return Math.max(0, Math.min(seconds, maxSourceTimeSeconds ?? Number.POSITIVE_INFINITY))
}

function hasTimeKeys({ timeRemapKeyframes, speedRampKeyframes }: SourceTimeRequest): boolean {
  return Boolean(timeRemapKeyframes?.length || speedRampKeyframes?.length)
}

/** Frames of travel up to each key, from the first. */
const travelToKeys = new WeakMap<readonly Keyframe[], { fps: number; table: Float64Array }>()

/** Frames that a clip with these speed keys travels from its first key to a frame. */
export function speedRampIntegral(keys: readonly Keyframe[], frame: number, fps: number): number {
  const first = keys[0]
  if (!first) return 0
  const at = lastKeyAt(keys, frame)
  if (at < 0) return speedOf(first) * (frame - first.frame)
  const key = keys[at]!
  const next = keys[at + 1]
  const travelled = travelTable(keys, fps)[at]!
  return travelled + (next ? travelBetween(key, next, frame, fps) : speedOf(key) * (frame - key.frame))
}

/** Source seconds of time-remap keys at a frame of the clip, continued past them. */
function remappedTime(
  keys: readonly Keyframe[],
  frame: number,
  fps: number,
  extrapolation: Extrapolation = 'hold',
): number {
  const [{ frame: first }, { frame: last }] = endsOf(keys)
  const length = last - first
  if ((frame >= first && frame <= last) || extrapolation === 'hold') return evaluateLane(keys, frame, 0, fps)
  if (extrapolation === 'continue') {
    const [edge, side] = frame < first ? ([first, 'start'] as const) : ([last, 'end'] as const)
    return evaluateLane(keys, edge, 0, fps) + rampEndSlope(keys, side, fps) * (frame - edge)
  }
  if (length <= 0) return evaluateLane(keys, first, 0, fps)
  const rounds = Math.floor((frame - first) / length)
  const into = frame - first - rounds * length
  const isMirrored = extrapolation === 'pingPong' && rounds % 2 !== 0
  return evaluateLane(keys, isMirrored ? last - into : first + into, 0, fps)
}

/** Source seconds a frame at an end of time-remap keys. */
function rampEndSlope(keys: readonly Keyframe[], end: 'start' | 'end', fps: number): number {
  const [outer, inner] = end === 'start' ? [keys[0], keys[1]] : [keys.at(-1), keys.at(-2)]
  if (!outer || !inner) return 0
  const leading = end === 'start' ? outer : inner
  if (leading.easing === 'hold') return 0
  const frame =
    end === 'start'
      ? Math.min(inner.frame, outer.frame + SLOPE_STEP)
      : Math.max(inner.frame, outer.frame - SLOPE_STEP)
  return frame === outer.frame
    ? 0
    : (evaluateLane(keys, frame, 0, fps) - Number(outer.value)) / (frame - outer.frame)
}

function travelTable(keys: readonly Keyframe[], fps: number): Float64Array {
  const known = travelToKeys.get(keys)
  if (known?.fps === fps) return known.table
  const table = new Float64Array(keys.length)
  for (let at = 1; at < keys.length; at++) {
    const key = keys[at]!
    table[at] = table[at - 1]! + travelBetween(keys[at - 1]!, key, key.frame, fps)
  }
  travelToKeys.set(keys, { fps, table })
  return table
}

/** The speed between two keys, summed up to a frame by Simpson's rule. */
function travelBetween(key: Keyframe, next: Keyframe, frame: number, fps: number): number {
  const length = frame - key.frame
  if (length <= 0) return 0
  if (key.easing === 'hold') return speedOf(key) * length
  const speedAt = (share: number) =>
    Math.max(SLOWEST, interpolateKeyPair(key, next, key.frame + length * share, fps))
  let sum = speedAt(0) + speedAt(1)
  for (let step = 1; step < INTEGRAL_STEPS; step++) sum += speedAt(step / INTEGRAL_STEPS) * (step % 2 ? 4 : 2)
  return (sum / (3 * INTEGRAL_STEPS)) * length
}

function speedOf(key: Keyframe): number {
  return Math.max(SLOWEST, Number(key.value))
}
