import { firstPlace } from '@/base/binary-search'
import type { ItemType, TimelineItem } from '../records'
import { type ItemPatch, patchItem } from './item-patch'
import { startLater } from './later-starts'

/** Frames of the source at `sourceFps`; where the clip begins to play is exact, between two frames too. */
export interface ClipSourceTiming {
  sourceStart: number
  sourceEnd?: number
  sourceDuration?: number
  sourceFps?: number
  speed: number
}

/** Source, in frames at speed 1, that a clip's speed keys have used up by a frame of the clip. */
export type SpeedTravel = (frame: number) => number

type Edge = 'start' | 'end'

/** Absorbs what a division leaves of a whole number. */
const ROUNDING_SLACK = 1e-6
/** They begin anew where they end; of pictures the animated ones. */
const LOOPING: ReadonlySet<ItemType> = new Set(['lottie', 'model', 'image'])
/** Speed keys that hardly move would find no end. */
const MAX_RAMP_FRAMES = 2 ** 30

/** The types that end with their source; stills never end, and Lottie and models loop. */
export function isLimitedBySource(item: Pick<TimelineItem, 'type'>): boolean {
  return (
    item.type === 'video' || item.type === 'audio' || item.type === 'composition' || item.type === 'graphic'
  )
}

/** A graphic takes length and rate from its scene. */
export function clipSourceTiming(item: TimelineItem): ClipSourceTiming {
  if (!isLimitedBySource(item)) return { sourceStart: 0, speed: 1 }
  const scene = item.type === 'graphic' ? item.scene : undefined
  const { sourceStart = item.trimStart ?? 0, sourceEnd, sourceRemainder = 0, isReversed } = item
  return {
    sourceStart: isReversed ? sourceStart : Math.max(0, sourceStart + sourceRemainder),
    sourceEnd: isReversed && sourceEnd ? sourceEnd + sourceRemainder : sourceEnd,
    sourceDuration: item.sourceDuration ?? scene?.durationFrames,
    sourceFps: item.sourceFps ?? scene?.fps,
    speed: item.speed ?? 1,
  }
}

/** Pictures, Lottie layers and models loop, so nothing ends them, but they too start somewhere and have a speed. */
export function playedTiming(item: TimelineItem): ClipSourceTiming {
  if (isLimitedBySource(item)) return clipSourceTiming(item)
  const { sourceStart = 0, sourceRemainder = 0, sourceFps, speed = 1, isReversed } = item
  return { sourceStart: isReversed ? sourceStart : sourceStart + sourceRemainder, sourceFps, speed }
}

/** A stretch of source as clips store it: in whole frames, with what is left of one where they begin; graphics as it is. */
export function sourceWindowPatch(
  { type, isReversed }: Pick<TimelineItem, 'type' | 'isReversed'>,
  start: number,
  end?: number,
): ItemPatch {
  const entry = (isReversed ? end : start) ?? 0
  const sourceRemainder = entry - storedFrame(type, entry)
  return {
    sourceStart: storedFrame(type, start),
    ...(end !== undefined && { sourceEnd: storedFrame(type, end) }),
    sourceRemainder: Math.abs(sourceRemainder) > ROUNDING_SLACK ? sourceRemainder : undefined,
  }
}

/**
 * The same stretch for a clip that is turned round. Where it ended is stored in whole frames, yet pieces that were cut
 * from one clip only run on when it begins exactly there: `length` source frames from where it began.
 */
export function turnedWindowPatch(
  { type, isReversed }: Pick<TimelineItem, 'type' | 'isReversed'>,
  start: number,
  end: number,
  length: number,
): ItemPatch {
  const exactly = (stored: number, played: number) => (Math.abs(played - stored) < 1 ? played : stored)
  return isReversed
    ? sourceWindowPatch({ type }, exactly(start, end - length), end)
    : sourceWindowPatch({ type, isReversed: true }, start, exactly(end, start + length))
}

function storedFrame(type: ItemType, position: number): number {
  return type === 'graphic' ? position : Math.round(position)
}

export function timelineFramesToSourceFrames(
  frames: number,
  speed: number,
  sourceFps: number,
  fps: number,
): number {
  return (frames * speed * sourceFps) / fps
}

export function sourceFramesToTimelineFrames(
  frames: number,
  speed: number,
  sourceFps: number,
  fps: number,
): number {
  return (frames * fps) / (speed * sourceFps)
}

/** The seconds of source that a clip plays, speed and trims included. */
export function clipSourceSeconds(clip: TimelineItem, fps: number): { start: number; end: number } {
  const { from, to, sourceFps } = playedWindow(clip, fps)
  return { start: from / sourceFps, end: to / sourceFps }
}

/** The frame at which a clip of constant speed shows a source moment; it may lie outside the clip. */
export function timelineFrameOfSource(clip: TimelineItem, seconds: number, fps: number): number {
  return Math.round(timelinePositionOfSource(clip, seconds, fps))
}

/** As above, between two frames where the moment lies there. */
export function timelinePositionOfSource(clip: TimelineItem, seconds: number, fps: number): number {
  return timelinePositionsOfSource(clip, fps)(seconds)
}

/** The same for many moments of one clip. */
export function timelinePositionsOfSource(clip: TimelineItem, fps: number): (seconds: number) => number {
  const { from, to, speed, sourceFps } = playedWindow(clip, fps)
  return (seconds) => {
    const position = seconds * sourceFps
    const travelled = clip.isReversed ? to - position : position - from
    return clip.from + sourceFramesToTimelineFrames(travelled, speed, sourceFps, fps)
  }
}

/**
 * How far an edge may move within its source; a positive amount moves it later. `maxExtend` is what the
 * source has left there, null without a limit. The clip keeps a frame and starts at 0 or later. Clips with speed
 * keys need their travel (`speedRampIntegral`).
 */
export function clampTrimToSource(
  item: TimelineItem,
  edge: Edge,
  amount: number,
  fps: number,
  travel?: SpeedTravel,
): { clampedAmount: number; maxExtend: number | null } {
  const maxExtend = sourceRoom(item, edge, fps, travel)
  const room = maxExtend ?? Number.POSITIVE_INFINITY
  const allowed = edge === 'start' ? Math.max(amount, -room) : Math.min(amount, room)
  return { clampedAmount: withinTimeline(item, edge, allowed), maxExtend }
}

/** The part of a lengthening that fits between the other items of the track. */
export function clampTrimToNeighbours(
  item: TimelineItem,
  edge: Edge,
  amount: number,
  items: readonly TimelineItem[],
  ignoredIds: Iterable<string> = [],
): number {
  if (edge === 'start' ? amount >= 0 : amount <= 0) return amount
  const ignored = new Set(ignoredIds).add(item.id)
  const end = item.from + item.durationInFrames
  let gap = Number.POSITIVE_INFINITY
  for (const other of items) {
    if (other.trackId !== item.trackId || ignored.has(other.id)) continue
    const distance = edge === 'end' ? other.from - end : item.from - other.from - other.durationInFrames
    if (distance >= 0) gap = Math.min(gap, distance)
  }
  if (Math.abs(amount) <= gap) return amount
  return edge === 'end' ? gap : -gap || 0
}

/** The source bound that follows a trimmed edge; null for items that play no source. */
export function trimSourcePatch(
  item: TimelineItem,
  edge: Edge,
  amount: number,
  newDuration: number,
  fps: number,
): ItemPatch | null {
  const { sourceStart, sourceEnd, sourceDuration, sourceFps = fps, speed } = playedTiming(item)
  const { type, isReversed, durationInFrames } = item
  const inSource = (frames: number) => timelineFramesToSourceFrames(frames, speed, sourceFps, fps)
  if (LOOPING.has(type)) {
    if (edge === 'end' || item.sourceStart === undefined) return null
    return sourceWindowPatch({ type }, Math.max(0, sourceStart + inSource(amount)))
  }
  if (!isLimitedBySource(item)) return null
  const smallest = type === 'graphic' ? inSource(1) : 1
  const length = sourceDuration ?? Number.POSITIVE_INFINITY
  const reversedEnd = sourceEnd ?? sourceStart + inSource(durationInFrames)
  const possibleEnd = (end: number) => Math.max(sourceStart + smallest, Math.min(length, end))

  if (edge === 'start') {
    return isReversed
      ? sourceWindowPatch(item, sourceStart, possibleEnd(reversedEnd - inSource(amount)))
      : sourceWindowPatch(item, Math.max(0, sourceStart + inSource(amount)))
  }
  // Counted from where the clip begins to play, so that the roundings of many trims don't add up.
  const playedTo = (frames: number) =>
    storedFrame(type, isReversed ? reversedEnd - inSource(frames) : sourceStart + inSource(frames))
  const moved = playedTo(newDuration) - playedTo(durationInFrames)
  if (isReversed) {
    const start = Math.min(reversedEnd - smallest, Math.max(0, sourceStart + moved))
    return sourceWindowPatch(item, start, reversedEnd)
  }
  const end = sourceEnd === undefined ? playedTo(newDuration) : sourceEnd + moved
  return sourceWindowPatch(item, sourceStart, possibleEnd(end))
}

/** The clip as a trim leaves it; `clampTrimToSource` tells how far its source allows one. */
export function trimItemStart(item: TimelineItem, amount: number, fps: number): TimelineItem {
  const moved = withinTimeline(item, 'start', amount)
  const durationInFrames = item.durationInFrames - moved
  return patchItem(startLater(item, moved, fps, 'trim'), {
    from: item.from + moved,
    durationInFrames,
    ...(moved !== 0 && trimSourcePatch(item, 'start', moved, durationInFrames, fps)),
  })
}

/** As above; a positive amount makes the clip longer. */
export function trimItemEnd(item: TimelineItem, amount: number, fps: number): TimelineItem {
  const moved = withinTimeline(item, 'end', amount)
  const durationInFrames = item.durationInFrames + moved
  return patchItem(item, {
    durationInFrames,
    ...(moved !== 0 && trimSourcePatch(item, 'end', moved, durationInFrames, fps)),
  })
}

/** The clip keeps a frame and starts at 0 or later. */
function withinTimeline(item: TimelineItem, edge: Edge, amount: number): number {
  const allowed =
    edge === 'start'
      ? Math.min(Math.max(amount, -item.from), item.durationInFrames - 1)
      : Math.max(amount, 1 - item.durationInFrames)
  return allowed || 0
}

/** A reversed clip plays back from the end of its window. */
function playedWindow(clip: TimelineItem, fps: number) {
  const timing = clipSourceTiming(clip)
  const { sourceStart, speed } = timing
  const sourceFps = timing.sourceFps ?? fps
  const span = timelineFramesToSourceFrames(clip.durationInFrames, speed, sourceFps, fps)
  const end = timing.sourceEnd ?? sourceStart + span
  if (clip.timeRemapExtrapolation) return { from: sourceStart, to: end, speed, sourceFps }
  return clip.isReversed
    ? { from: Math.max(sourceStart, end - span), to: end, speed, sourceFps }
    : { from: sourceStart, to: Math.min(end, sourceStart + span), speed, sourceFps }
}

/** Timeline frames that the source goes on past an edge; null without a limit. */
function sourceRoom(
  item: TimelineItem,
  edge: Edge,
  fps: number,
  travel: SpeedTravel | undefined,
): number | null {
  if (!isLimitedBySource(item) || item.timeRemapExtrapolation) return null
  const { sourceStart, sourceEnd, sourceDuration, sourceFps = fps, speed } = clipSourceTiming(item)
  const toTimeline = (frames: number) => sourceFramesToTimelineFrames(frames, speed, sourceFps, fps)

  if (edge === 'start') {
    if (item.isReversed && sourceDuration === undefined) return null
    const span = timelineFramesToSourceFrames(item.durationInFrames, speed, sourceFps, fps)
    const before = item.isReversed ? sourceDuration! - (sourceEnd ?? sourceStart + span) : sourceStart
    return travel ? rampRoom(travel, (before * fps) / sourceFps) : wholeRoom(toTimeline(before))
  }
  if (travel) return null
  if (item.isReversed) return wholeRoom(toTimeline(sourceStart))
  if (sourceDuration === undefined) return null
  return wholeRoom(toTimeline(sourceDuration - sourceStart) - item.durationInFrames)
}

/** Whole frames before the clip's first one that this much source lasts. */
function rampRoom(travel: SpeedTravel, source: number): number {
  const isBeyond = (frames: number) => travel(0) - travel(-frames) > source + ROUNDING_SLACK
  let reach = 1
  while (!isBeyond(reach) && reach < MAX_RAMP_FRAMES) reach *= 2
  return Math.max(0, firstPlace(reach, isBeyond) - 1)
}

function wholeRoom(frames: number): number {
  return Math.max(0, Math.floor(frames + ROUNDING_SLACK))
}
