/*
 * Finds unrest that only several layers make together: long moves that run on side by side until
 * their layers leave, and fast moves in different directions. Both checks turn layers into frame
 * spans, keep the stretches where enough spans overlap, then walk those frame by frame and count
 * an unbroken run. A frame inside a transition sets the run back to zero. Each check returns at
 * the first run that is long enough, so it gives one finding at most.
 */
import type { Point } from '@/base/geometry'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { itemEnd } from '@/document/core/item-rules'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import type { FrameSpan } from '../../perception/layer-motion'
import { tellTime } from '../wording'
import { NAMED_LAYERS_MAX } from './cuts-and-pops'
import { changeBetween, keyPairsOf, motionTracksOf, progressBetween } from './key-moves'
import type { MotionFinding, MotionTimeline } from './records'
import { exitCreep } from './restless-layers'

/**
 * A drift has to last longer than this, without a break, to be reported.
 */
const DRIFT_SECONDS = 0.5
const CROSS_MIN_LAYERS = 3
/** Shares of the longer side of the canvas a second. */
const CROSS_MIN_SPEED = 0.15
/**
 * Enough frames in a row must cross, so that a single frame in which paths diverge is not
 * reported.
 */
const CROSS_SECONDS = 0.2
/** Degrees within which two layers move one way. */
const SAME_WAY_DEGREES = 40

interface Mover {
  id: string
  /**
   * In timeline frames, cut to the life of the layer; the end is exclusive.
   */
  span: FrameSpan
  /** px a second at a timeline frame. */
  velocityAt(frame: number): Point
}

/** Several layers that drift side by side. */
export function findDrift(candidates: readonly TimelineItem[], timeline: MotionTimeline): MotionFinding[] {
  const { view, itemById } = timeline
  const creeps = new Map<string, FrameSpan>()
  for (const item of candidates) {
    const creep = exitCreep(item, timeline)
    if (creep) creeps.set(item.id, creep)
  }
  // A creeping layer with a creeping ancestor is left out, so a parent and its child count as one
  // drift and do not reach the two that are needed.
  const drifting = [...creeps].filter(([id]) => !parentsOf(id, itemById).some((parent) => creeps.has(parent)))
  if (drifting.length < 2) return []
  const inTransition = transitionTest(timeline)
  const limit = secondsToFrames(DRIFT_SECONDS, view.fps)
  for (const [first, last] of crowdedSpans(
    drifting.map(([, span]) => span),
    2,
  )) {
    let run = 0
    for (let frame = first; frame < last; frame++) {
      run = inTransition(frame) ? 0 : run + 1
      if (run <= limit) continue
      // The run includes the current frame: with a limit of 15 it is reported at a run of 16, and
      // if that is frame 115 the drift began at 115 − 16 + 1 = 100.
      const start = frame - run + 1
      // Names the layers that move at the frame where the limit is passed, which need not be those
      // that moved at the start of the run.
      const moving = drifting.filter(([, [from, to]]) => frame >= from && frame < to).map(([id]) => id)
      const message = `${moving.length} layers drift at once from ${tellTime(start, view.fps)} (${nameLayers(moving)}): keep one camera move a scene, on the beat (beats ambient: 'push' or anim.zoom), and let the rest land and hold.`
      return [{ code: 'restless_motion', message, frame: start }]
    }
  }
  return []
}

/** Several layers that move fast, each its own way. */
export function findCrossingMoves(
  candidates: readonly TimelineItem[],
  timeline: MotionTimeline,
): MotionFinding[] {
  const { view, endFrame } = timeline
  const movers = candidates.flatMap((item) => moverOf(item, timeline) ?? [])
  const inTransition = transitionTest(timeline)
  // px a second: 0.15 × 1920 = 288 on a canvas of 1920 × 1080.
  const fast = CROSS_MIN_SPEED * Math.max(view.width, view.height)
  const needed = lengthInFrames(CROSS_SECONDS, view.fps)
  const spans = movers.map(({ span }) => span)
  for (const [first, last] of crowdedSpans(spans, CROSS_MIN_LAYERS)) {
    // Narrowed once for each stretch, so that the walk below asks no layer for its velocity that
    // has no part in it.
    const involved = movers.filter(({ span: [from, to] }) => from < last && to > first)
    let run = 0
    // Spans follow their layers, which may begin before frame 0 or end after the video, so the
    // walk is cut to the frames that play.
    for (let frame = Math.max(0, first); frame < Math.min(last, endFrame); frame++) {
      const moving = involved.flatMap(({ id, span: [from, to], velocityAt }) => {
        const velocity = frame >= from && frame < to ? velocityAt(frame) : null
        return velocity && Math.hypot(velocity.x, velocity.y) >= fast ? [{ id, velocity }] : []
      })
      const ways = countWays(moving.map(({ velocity }) => velocity))
      // The number of ways counts, not of layers: five that move fast in one direction give 1 and
      // end the run.
      run = ways >= CROSS_MIN_LAYERS && !inTransition(frame) ? run + 1 : 0
      if (run < needed) continue
      const start = frame - run + 1
      const ids = moving.map(({ id }) => id)
      const message = `${moving.length} layers move in ${ways} different directions at once at ${tellTime(start, view.fps)} (${nameLayers(ids)}), outside a transition: the eye cannot follow them. Move them one way together (one stagger) or one after another.`
      return [{ code: 'restless_motion', message, frame: start }]
    }
  }
  return []
}

/** The whole frames in which at least so many of the spans run at once. */
function crowdedSpans(spans: readonly FrameSpan[], least: number): FrameSpan[] {
  // Sweeps over starts and ends with a running count. Rounding both up gives the whole frames
  // inside a span: 10.4–20.2 becomes 11 up to, but not including, 21. At the same frame starts
  // sort before ends, so a handover from one span to the next does not split a stretch.
  const changes = spans
    .filter(([start, end]) => end > start)
    .flatMap(([start, end]) => [
      { frame: Math.ceil(start), step: 1 },
      { frame: Math.ceil(end), step: -1 },
    ])
    .sort((a, b) => a.frame - b.frame || b.step - a.step)
  const crowded: FrameSpan[] = []
  let running = 0
  let since = 0
  for (const { frame, step } of changes) {
    running += step
    if (step > 0 && running === least) since = frame
    // Spans 0–10 and 10–20 reach a count of two at frame 10 and lose it there again; `frame >
    // since` keeps that empty stretch out.
    if (step < 0 && running === least - 1 && frame > since) crowded.push([since, frame])
  }
  return crowded
}

/** A layer whose place has keys, while it is on its way; null for any other. */
function moverOf(item: TimelineItem, { view, keyframesOf }: MotionTimeline): Mover | null {
  const { fps } = view
  const moves = motionTracksOf(keyframesOf(item.id))
    .filter(({ property }) => ['x', 'y', 'position'].includes(property))
    .flatMap((track) =>
      keyPairsOf(track).map(([from, to]) => {
        // A pair of keys whose change can't be worked out adds no velocity, though its frames
        // still widen the span.
        const change = changeBetween(from, to) ?? 0
        const way =
          typeof change !== 'number'
            ? change
            : track.property === 'y'
              ? { x: 0, y: change }
              : { x: change, y: 0 }
        return { start: from.frame, end: to.frame, way, progressAt: progressBetween(from, to, fps) }
      }),
    )
  if (moves.length === 0) return null
  // Keys may lie outside the life of the layer; there it is not seen, so the span is cut at both
  // ends.
  const span: FrameSpan = [
    item.from + Math.max(0, Math.min(...moves.map(({ start }) => start))),
    Math.min(itemEnd(item), item.from + Math.max(...moves.map(({ end }) => end))),
  ]
  const velocityAt = (frame: number) => {
    const at = frame - item.from
    const velocity = { x: 0, y: 0 }
    for (const { start, end, way, progressAt } of moves) {
      if (at < start || at >= end) continue
      // Progress made in one frame, times fps, is the share covered in a second. A linear move of
      // 300 px over 30 frames at 30 fps gives 1/30 × 30 × 300 = 300 px a second. The tracks add
      // up, so x and y together make a diagonal.
      const step = (progressAt(at + 1 - start) - progressAt(at - start)) * fps
      velocity.x += step * way.x
      velocity.y += step * way.y
    }
    return velocity
  }
  return { id: item.id, span, velocityAt }
}

/**
 * Each angle is compared with the first one of every way found so far, so the order matters: 0°,
 * 40° and 80° make two ways, as 40° joins 0° and 80° does not. Angles wrap round: 170° and −170°
 * are 20° apart, not 340°.
 */
function countWays(velocities: readonly Point[]): number {
  const ways: number[] = []
  for (const { x, y } of velocities) {
    const angle = (Math.atan2(y, x) * 180) / Math.PI
    const isKnown = ways.some((way) => {
      const apart = Math.abs(way - angle) % 360
      return Math.min(apart, 360 - apart) <= SAME_WAY_DEGREES
    })
    if (!isKnown) ways.push(angle)
  }
  return ways.length
}

function transitionTest({ view, itemById }: MotionTimeline): (frame: number) => boolean {
  // Built once for each check, since the returned test runs for every frame that is walked.
  const windows = buildTransitionWindows(view.transitions, itemById)
  return (frame) => windows.some(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
}

function parentsOf(id: string, itemById: ReadonlyMap<string, TimelineItem>): string[] {
  const parents: string[] = []
  let parent = itemById.get(id)?.transformParent?.parentItemId
  // Nearest parent first. Stopping at an id already in the list ends the walk when parents form a
  // loop.
  while (parent && !parents.includes(parent)) {
    parents.push(parent)
    parent = itemById.get(parent)?.transformParent?.parentItemId
  }
  return parents
}

/**
 * The list is cut, but the messages give the full number of layers beside it.
 */
function nameLayers(ids: readonly string[]): string {
  return ids.slice(0, NAMED_LAYERS_MAX).join(', ')
}
