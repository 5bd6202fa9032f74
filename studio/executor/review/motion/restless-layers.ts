/*
 * Judges one layer at a time and reports motion that does not settle: one that repeats, a long
 * move cut off by the layer's end, or a landing that swings back and forth. Each source of motion
 * is first turned into pixels and frames, so that the same size and length limits can sort them. A
 * repeating motion takes precedence over a cut-off move, and the swing is judged apart from both,
 * so a layer gets two findings at most. The test for the cut-off move also serves the check on
 * layers that drift together.
 */
import { itemEnd } from '@/document/core/item-rules'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import { type FrameSpan, mergeSpans } from '../../perception/layer-motion'
import { tellTime } from '../wording'
import { LONG_MOVE_SECONDS } from './activity'
import { changeBetween, keyPairsOf, motionTracksOf, pixelsOfChange, visibleMoves } from './key-moves'
import { EDGE_JOIN_FRAMES, isScene, layerSizeOf } from './motion-timeline'
import type { LayerLane, MotionFinding, MotionTimeline } from './records'

interface PeriodicMotion {
  /** As the finding names it. */
  what: string
  /**
   * Infinite for a motion that counts whatever its size.
   */
  pixels: number
  /** How long it runs. */
  frames: number
}

/** px; a smaller motion unsettles nobody. */
const RESTLESS_PIXELS = 4
/** Moves that follow each other as quickly belong to one landing. */
const LANDING_SECONDS = 1.5
/**
 * A match on the text alone: `sin(time * 3)` counts and `sin(0.5)` does not. The search for `time`
 * or `frame` stops at the first closing bracket.
 */
const PERIODIC_SOURCE = /\b(?:wiggle|loopOut|loopIn)\s*\(|\b(?:sin|cos)\s*\([^)]*\b(?:time|frame)\b/
/**
 * Tracks of other properties, such as opacity, are dropped before the exit test, so a fade that
 * runs up to the last frame is no creep.
 */
const CREEP_PROPERTIES = new Set([
  ...['x', 'y', 'position', 'scale', 'layerScale', 'width', 'height', 'rotation', 'skew'],
])

/** A layer that loops, floats or wobbles, still moves when it leaves, or swings as it lands. */
export function findUnrest(item: TimelineItem, timeline: MotionTimeline): MotionFinding[] {
  const { view, keyframesOf } = timeline
  const keyframes = keyframesOf(item.id)
  const about = { itemId: item.id, frame: item.from }
  const findings: MotionFinding[] = []
  // Only the first one is told, so the order of the list that `periodicMotions` returns decides
  // which name the message carries.
  const [periodic] = periodicMotions(item, keyframes, timeline)
  const creep = exitCreep(item, timeline)
  if (periodic) {
    const message = `keeps moving for ${tellTime(periodic.frames, view.fps)} by ${periodic.what}: it never comes to rest, so the eye can't either. Let it land and hold, and give it one accent on the music (anim.accent) instead.`
    findings.push({ code: 'restless_motion', message, ...about })
  } else if (creep) {
    const message = `is still moving when it leaves at ${tellTime(itemEnd(item), view.fps)}, after ${tellTime(creep[1] - creep[0], view.fps)}: let the move end and the layer hold, then take it off.`
    // `frame` comes after the spread on purpose: the finding points at the start of the move, not
    // at the start of the layer.
    findings.push({ code: 'restless_motion', message, ...about, frame: Math.round(creep[0]) })
  }
  const size = layerSizeOf(item, view)
  const swinging = motionTracksOf(keyframes).find((track) => overshootsTwice(track, size, view.fps))
  if (swinging) {
    const message = `overshoots more than once on ${swinging.property} as it lands: ease it out, or let it pass its place once and settle.`
    findings.push({ code: 'settle_oscillation', message, ...about })
  }
  return findings
}

/** The frames of a long move that is not over when its layer leaves. */
export function exitCreep(item: TimelineItem, { view, keyframesOf }: MotionTimeline): FrameSpan | null {
  const { fps } = view
  const end = itemEnd(item)
  if (isScene(item, view)) return null
  const size = layerSizeOf(item, view)
  const moves = motionTracksOf(keyframesOf(item.id))
    .filter(({ property }) => CREEP_PROPERTIES.has(property))
    .flatMap((track) =>
      keyPairsOf(track).flatMap(([from, to]) => {
        const pixels = pixelsOfChange(track.property, changeBetween(from, to), size)
        const start = item.from + from.frame
        // Key frames count from the start of the layer, and the visible stretches from the first
        // key of the pair. A layer at 100 with a key at 20 and a visible stretch of 5–30 gives
        // 125–150 on the timeline.
        return visibleMoves(from, to, pixels, fps).map(([a, b]): FrameSpan => [start + a, start + b])
      }),
    )
    .filter(([start, until]) => until > item.from && start < end)
    .map(([start, until]): FrameSpan => [Math.max(item.from, start), Math.min(end, until)])
  // The moves of all tracks are merged before the last is taken, so the length judged below is
  // that of the joined stretch and not of a single pair of keys.
  const last = mergeSpans(moves).at(-1)
  // A move may stop a few frames short of the end and still count as cut off, because so short a
  // rest is not a hold.
  const isLeaving = last && last[1] >= end - EDGE_JOIN_FRAMES - 1
  return isLeaving && last[1] - last[0] > LONG_MOVE_SECONDS * fps ? last : null
}

/** Motions that repeat, large and long enough to notice. */
function periodicMotions(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  { view }: MotionTimeline,
): PeriodicMotion[] {
  const { durationInFrames: frames, motionModifiers = [] } = item
  // With no size in pixels to compare, these pass the size test and are taken to run for the whole
  // layer, so only the length can rule them out.
  const endless = (what: string): PeriodicMotion => ({ what, pixels: Number.POSITIVE_INFINITY, frames })
  const size = layerSizeOf(item, view)
  const driven = (keyframes?.behaviours ?? [])
    .filter(({ enabled }) => enabled)
    .flatMap((behaviour): PeriodicMotion[] => {
      if (behaviour.type !== 'oscillate' && behaviour.type !== 'wiggle') return []
      const { type, targetProperty, amplitude } = behaviour
      const pixels = pixelsOfChange(targetProperty, amplitude, size)
      if (type === 'wiggle') return [{ what: `a wiggle on ${targetProperty}`, pixels, frames }]
      const swung = swingFrames(behaviour, pixels, frames, view.fps)
      return [{ what: `an oscillation on ${targetProperty}`, pixels, frames: swung }]
    })
  const scripted = (keyframes?.expressions ?? []).filter(
    ({ enabled, source }) => enabled && PERIODIC_SOURCE.test(source),
  )
  return [
    ...driven,
    ...motionModifiers
      .filter(({ enabled, amplitude }) => enabled && amplitude > 0)
      .map(({ type }) => endless(`the ${type} modulator`)),
    ...(item.textMotion?.loop ? [endless('a looping text effect')] : []),
    ...scripted.map(({ targetProperty }) => endless(`a periodic expression on ${targetProperty}`)),
  ].filter((motion) => motion.pixels >= RESTLESS_PIXELS && motion.frames > LONG_MOVE_SECONDS * view.fps)
}

/** Until a decaying oscillation is too small to be seen. */
function swingFrames(
  { decay, start = 0, end = Number.POSITIVE_INFINITY }: Extract<LayerBehaviour, { type: 'oscillate' }>,
  pixels: number,
  duration: number,
  fps: number,
): number {
  // `start` and `end` count from the start of the layer, like its duration; an open end is cut to
  // the layer.
  const seen = Math.min(duration, end) - start
  // Without decay the swing keeps its size, and a size that is not finite gives no usable
  // logarithm: both last for the whole stretch.
  if (decay <= 0 || !Number.isFinite(pixels)) return seen
  // Solves pixels × e^(−decay × t) = RESTLESS_PIXELS for t. 40 px with a decay of 2 gives ln(10) /
  // 2 ≈ 1.15 s, or about 35 frames at 30 fps. Below 4 px the logarithm is negative and becomes 0
  // frames.
  return Math.min(seen, Math.max(0, (Math.log(pixels / RESTLESS_PIXELS) / decay) * fps))
}

/** There, back and there again, by less each time. */
function overshootsTwice(track: LayerLane, layerSize: number, fps: number): boolean {
  const moves = signedMoves(track, layerSize)
  // `slice(2)` shifts the index, so `index` is the place of the first of the three moves; fewer
  // than three give false. Moves of 100, −20 and 8 px within 45 frames at 30 fps are a swing,
  // while 100, −20 and 30 px are not, as the last one grows.
  return moves.slice(2).some((third, index) => {
    const [first, second] = [moves[index]!, moves[index + 1]!]
    // The three must touch. A hold or a step too small to notice is dropped by `signedMoves` and
    // leaves a gap here, which splits the landing.
    const isOneLanding =
      first.to === second.from && second.to === third.from && third.to - first.from <= LANDING_SECONDS * fps
    const isSwing = second.sign === -first.sign && third.sign === first.sign
    return isOneLanding && isSwing && second.pixels < first.pixels && third.pixels < second.pixels
  })
}

/** The moves between keys that can be noticed; 1 goes the way of the first one, −1 back. */
function signedMoves(
  track: LayerLane,
  layerSize: number,
): { from: number; to: number; pixels: number; sign: 1 | -1 }[] {
  const moves = keyPairsOf(track).flatMap(([from, to]) => {
    const change = changeBetween(from, to)
    const pixels = pixelsOfChange(track.property, change, layerSize)
    if (change === null || pixels < RESTLESS_PIXELS || from.easing === 'hold') return []
    const way = typeof change === 'number' ? { x: change, y: 0 } : change
    return [{ from: from.frame, to: to.frame, pixels, way }]
  })
  const first = moves[0]?.way ?? { x: 0, y: 0 }
  // The sign is that of the dot product with the first move: after (100, 0), a move of (−20, 5)
  // gives −2000 and so −1. A move at a right angle gives 0 and counts as going the same way.
  return moves.map(({ way, ...move }) => ({ ...move, sign: way.x * first.x + way.y * first.y < 0 ? -1 : 1 }))
}
