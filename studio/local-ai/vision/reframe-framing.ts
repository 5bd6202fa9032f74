import { lastKeyAt } from '@/animation/values/key-search'
import { firstPlace } from '@/base/binary-search'
import { clamp } from '@/base/clamp'
import type { Point, Rect, Size } from '@/base/geometry'
import { firstOf, lastOf, lookUp } from '@/base/known-entries'
import { toHundredths } from '@/base/rounding'
import type { PositionKey } from '@/executor/core/ports'
import { deadZoneHold, gaussianSmoothPath, medianPath, simplifyPath } from './reframe-paths'

export interface SubjectSample extends Point {
  /** Of the source; places are px of it. */
  frame: number
}

export interface FramingInput {
  source: Size
  canvas: Size
  /** What of the source shows a picture; all of it by default. */
  picture?: Rect
  /** The source frame that shows at each frame of the clip. */
  sourceFrames: readonly number[]
  /** Of other clips of the medium, so that all of them are framed alike. */
  shown?: readonly number[]
  subject: readonly SubjectSample[]
  /** Source frames on which another shot begins, in rising order. */
  cuts: readonly number[]
  fps: number
  /** 0 to 1. */
  smoothing?: number
  /** Closer than just covering the canvas. */
  zoom?: number
}

/** How far the middle of the source lies from that of the canvas, by source frame. */
export type FramingPath = ReadonlyMap<number, Point>

interface FramingGeometry extends Size {
  scale: number
  picture: Rect
  shotOf(frame: number): number
  bounds: { minX: number; maxX: number; minY: number; maxY: number }
}

const USUAL_SMOOTHING = 0.5
/** Of the canvas: within it the subject moves without the picture following. */
const DEAD_ZONE = 0.2
/** Of the canvas: how far from its middle the subject may get. */
const IN_VIEW = 0.4
const GLITCH_FRAMES = 5
/** Seconds over which the smoothest path turns. */
const SMOOTHEST_SECONDS = 0.75
const KEY_TOLERANCE = 1

/** The picture covers the canvas, and its edge never shows. */
export function framingGeometry({ source, canvas, picture, cuts, zoom = 1 }: FramingInput): FramingGeometry {
  const shown = picture ?? { x: 0, y: 0, ...source }
  const scale = Math.max(canvas.width / shown.width, canvas.height / shown.height) * Math.max(1, zoom)
  const width = source.width * scale
  const height = source.height * scale
  return {
    scale,
    width,
    height,
    picture: shown,
    shotOf: (frame) => firstPlace(cuts.length, (at) => cuts[at]! > frame),
    bounds: {
      minX: canvas.width / 2 + width / 2 - (shown.x + shown.width) * scale,
      maxX: width / 2 - canvas.width / 2 - shown.x * scale,
      minY: canvas.height / 2 + height / 2 - (shown.y + shown.height) * scale,
      maxY: height / 2 - canvas.height / 2 - shown.y * scale,
    },
  }
}

export function framingPath(input: FramingInput): FramingPath {
  const { canvas, sourceFrames, shown = [], subject, fps, smoothing = USUAL_SMOOTHING } = input
  const { scale, width, height, picture, shotOf, bounds } = framingGeometry(input)
  const centre = { x: picture.x + picture.width / 2, y: picture.y + picture.height / 2 }
  const sigma = Math.max(0, Math.min(1, smoothing)) * SMOOTHEST_SECONDS * fps
  const zone = { x: DEAD_ZONE * canvas.width, y: DEAD_ZONE * canvas.height }
  const frames = [...new Set([...shown, ...sourceFrames])].sort((a, b) => a - b)
  const path = new Map<number, Point>()
  const anchors: Point[] = []
  for (const run of runsOf(frames, shotOf)) {
    const shot = shotOf(firstOf(run))
    const samples = subject.filter(({ frame }) => shotOf(frame) === shot)
    const wanted = run.map((frame) => {
      const { x, y } = placeAt(samples, frame) ?? centre
      return { x: width / 2 - x * scale, y: height / 2 - y * scale }
    })
    // Held back before, a subject at the edge of the picture could leave the canvas within the zone.
    const held = deadZoneHold(wanted, zone, Math.round(fps), anchors).map(({ x, y }) => ({
      x: clamp(x, bounds.minX, bounds.maxX),
      y: clamp(y, bounds.minY, bounds.maxY),
    }))
    const smooth = gaussianSmoothPath(held, sigma)
    // A calm path may be too slow for its subject.
    const near = medianPath(wanted, GLITCH_FRAMES)
    for (const [index, frame] of run.entries()) {
      const { x, y } = smooth[index]!
      const wish = near[index]!
      path.set(frame, {
        x: clamp(wish.x + keptWithin(x - wish.x, canvas.width), bounds.minX, bounds.maxX),
        y: clamp(wish.y + keptWithin(y - wish.y, canvas.height), bounds.minY, bounds.maxY),
      })
    }
    anchors.push(lastOf(held))
  }
  return path
}

/** Keys of the clip; at a cut the picture jumps. */
export function framingKeys(input: FramingInput, given?: FramingPath): Size & { keys: PositionKey[] } {
  const { sourceFrames } = input
  const { width, height, shotOf } = framingGeometry(input)
  const path = given && sourceFrames.every((frame) => given.has(frame)) ? given : framingPath(input)
  const runs = runsOf(
    sourceFrames.map((_, frame) => frame),
    (frame) => shotOf(sourceFrames[frame]!),
  )
  const keys = runs.flatMap((run, index) => {
    const places = run.map((frame) => lookUp(path, sourceFrames[frame]!))
    const kept = simplifyPath(places, KEY_TOLERANCE)
    return kept.map((at): PositionKey => {
      const jumps = index < runs.length - 1 && at === kept.at(-1)
      const { x, y } = places[at]!
      return { frame: run[at]!, x: toHundredths(x), y: toHundredths(y), ...(jumps && { easing: 'hold' }) }
    })
  })
  return { width, height, keys }
}

/** Between two samples the subject is on its way; undefined without any. */
export function placeAt(samples: readonly SubjectSample[], frame: number): Point | undefined {
  const at = lastKeyAt(samples, frame)
  const [before, after] = [samples[at], samples[at + 1]]
  if (!before || !after) return before ?? after
  const share = (frame - before.frame) / (after.frame - before.frame)
  return { x: before.x + (after.x - before.x) * share, y: before.y + (after.y - before.y) * share }
}

/** Splits frames wherever the shot changes. */
function runsOf(frames: readonly number[], shotOf: (frame: number) => number): number[][] {
  const runs: number[][] = []
  let shot: number | undefined
  for (const frame of frames) {
    const own = shotOf(frame)
    if (own === shot) lastOf(runs).push(frame)
    else runs.push([frame])
    shot = own
  }
  return runs
}

/** Gives way the more, the further the subject is from the middle. */
function keptWithin(offset: number, side: number): number {
  const free = DEAD_ZONE * side
  const rest = (IN_VIEW - DEAD_ZONE) * side
  const beyond = Math.abs(offset) - free
  return beyond <= 0 ? offset : Math.sign(offset) * (free + rest * Math.tanh(beyond / rest))
}
