import { interpolateLane, sampleLaneSpeed } from '@/animation/values/interpolation'
import { firstPlace } from '@/base/binary-search'
import type { Point } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import type { VectorKeyframe, VectorProperty } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { type KeyPreview, KeyPreviewStore } from './editor-store'
import { frameToX, KeyframeViewStore, pixelsPerFrame, xToFrame } from './editor-view'
import { type GraphPoint, graphCurveProgress } from './graph-rules'
import { GraphValueStore, valueToY } from './graph-view'
import { axisOf, axisProxyOf, axisUnit, type KeyRow, type RowKey } from './key-rows'
import type { KeySheet } from './key-sheet'
import { sampleProceduralCurve } from './procedural-curve'
import { valueText } from './value-text'

const MOST_PIXEL_RATIO = 2
const CLOSEST_LINES_PX = 36
const SAMPLE_PX = 2
const POINTS_A_STROKE = 32
const LABEL_ROOM_PX = 6
/** Of the graph's height, for the highest speed. */
const SPEED_SHARE = 0.3

/** Where a key of the row shows now, by its place in it, with what is being dragged. */
export function graphPointsOf(
  { keyframes }: KeySheet,
  { property, keys }: KeyRow,
): (at: number) => GraphPoint | undefined {
  const preview = KeyPreviewStore.getState()
  const isDragging = Boolean(preview.frames || preview.values || preview.eases)
  const lane = findKeyframeLane(keyframes, property)
  const stored = lane?.kind === 'vector' ? lane.keyframes : null
  return (at) => {
    const key = keys[at]
    if (!key) return undefined
    const keyframe = isDragging ? previewedKey(key, preview) : key
    return {
      x: frameToX(keyframe.frame),
      y: valueToY(Number(keyframe.value)),
      keyframe,
      ...(stored && { temporalValueDistance: distanceToNext(stored, at) }),
    }
  }
}

function previewedKey(key: RowKey, { frames, values, eases }: KeyPreview): RowKey {
  const temporalEase = eases?.get(key.id) ?? key.temporalEase
  return {
    ...key,
    frame: frames?.get(key.id) ?? key.frame,
    value: values?.get(key.id) ?? key.value,
    ...(temporalEase && { temporalEase }),
  }
}

/** Lines of equal values, then the curve of each row; the first leads and has a speed. */
export function paintGraph(canvas: HTMLCanvasElement, sheet: KeySheet, rows: readonly KeyRow[]): void {
  const { width } = KeyframeViewStore.getState()
  const { height } = GraphValueStore.getState()
  const context = canvas.getContext('2d')
  if (!context || width <= 0 || height <= 0) return
  const ratio = Math.min(MOST_PIXEL_RATIO, globalThis.devicePixelRatio || 1)
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  context.setTransform(ratio, 0, 0, ratio, 0, 0)

  const style = getComputedStyle(canvas)
  const colorOf = (name: string) => style.getPropertyValue(name)
  const [leading] = rows
  if (leading) {
    paintSpeed(context, sheet, leading, { fill: colorOf('--accent-tint'), text: style.color })
    paintValueLines(context, leading.property, { line: colorOf('--line-soft'), text: style.color })
  }
  for (const [at, row] of [...rows.entries()].reverse()) {
    context.strokeStyle = at === 0 ? colorOf('--accent') : colorOf('--text-faint')
    context.lineWidth = at === 0 ? 1.75 : 1.25
    strokeLine(context, curveOf(sheet, row))
    context.setLineDash([3, 3])
    strokeLine(context, proceduralCurveOf(sheet, row))
    context.setLineDash([])
  }
}

function curveOf(sheet: KeySheet, row: KeyRow): Point[] {
  const places = drawnPlacesOf(row)
  const pointAt = graphPointsOf(sheet, row)
  const points = places.flatMap((at) => pointAt(at) ?? [])
  const first = points[0]
  const last = points.at(-1)
  if (!first || !last) return []
  const { width } = KeyframeViewStore.getState()
  const { fps } = openTimelineCanvas()
  const exact = storedPathOf(sheet, row)
  const curve: Point[] = [{ x: Math.min(0, first.x), y: first.y }]
  for (const [index, from] of points.entries()) {
    curve.push(from)
    const to = points[index + 1]
    // Between two of a crowd the line is straight.
    if (!to || places[index + 1] !== places[index]! + 1) continue
    const distance = Number(to.keyframe.value) - Number(from.keyframe.value)
    for (let x = Math.max(0, from.x) + SAMPLE_PX; x < Math.min(width, to.x); x += SAMPLE_PX) {
      const progress = graphCurveProgress(
        (x - from.x) / (to.x - from.x),
        from,
        to,
        from.keyframe.easingConfig ?? { type: from.keyframe.easing },
        fps,
      )
      const value = exact ? exact(xToFrame(x)) : Number(from.keyframe.value) + distance * progress
      curve.push({ x, y: valueToY(value) })
    }
    // A value that is held jumps at the next key.
    if (from.keyframe.easing === 'hold') curve.push({ x: to.x, y: from.y })
  }
  return [...curve, { x: Math.max(width, last.x), y: last.y }]
}

/** Places of the keys in view and of one beyond each end. Where many share a few pixels, four of them make the line. */
function drawnPlacesOf({ keys }: KeyRow): number[] {
  const { width } = KeyframeViewStore.getState()
  const { frames } = KeyPreviewStore.getState()
  const [start, end] = [xToFrame(0), xToFrame(width)]
  const frameAt = (at: number) => frames?.get(keys[at]!.id) ?? keys[at]!.frame
  const valueAt = (at: number) => Number(keys[at]!.value)
  const first = Math.max(0, firstPlace(keys.length, (at) => frameAt(at) >= start) - 1)
  const last = Math.min(
    keys.length - 1,
    firstPlace(keys.length, (at) => frameAt(at) > end),
  )
  const step = SAMPLE_PX / pixelsPerFrame()
  const places: number[] = []
  for (let from = first; from <= last; ) {
    const until = keys[from]!.frame + step
    let [at, lowest, highest] = [from + 1, from, from]
    for (; at <= last && keys[at]!.frame < until; at++) {
      if (valueAt(at) < valueAt(lowest)) lowest = at
      if (valueAt(at) > valueAt(highest)) highest = at
    }
    places.push(...new Set([from, Math.min(lowest, highest), Math.max(lowest, highest), at - 1]))
    from = at
  }
  return places
}

/** A layer travels along its path: its axes are no straight mixes of the keys. While dragging, the mix is near enough. */
function storedPathOf(
  { item, keyframes }: KeySheet,
  { property }: KeyRow,
): ((frame: number) => number) | null {
  const lane = findKeyframeLane(keyframes, property)
  const { frames, values } = KeyPreviewStore.getState()
  if (lane?.kind !== 'vector' || frames || values) return null
  const canvas = openTimelineCanvas()
  const vector = lane.property as VectorProperty
  const axis = axisOf(vector, property)
  const unit = axisUnit(item, property, canvas)
  return (frame) => interpolateLane(vector, lane.keyframes, frame, { x: 0, y: 0 }, canvas.fps)[axis] * unit
}

/** How fast a layer travels along its path, which neither of its axes tells. It rises from the bottom. */
function paintSpeed(
  context: CanvasRenderingContext2D,
  { keyframes }: KeySheet,
  { property }: KeyRow,
  { fill, text }: { fill: string; text: string },
): void {
  const { frames, values, eases } = KeyPreviewStore.getState()
  const lane = findKeyframeLane(keyframes, property)
  if (lane?.kind !== 'vector' || frames || values || eases) return
  const { startFrame, endFrame } = KeyframeViewStore.getState()
  const samples = sampleLaneSpeed(lane.property, lane.keyframes, openTimelineCanvas().fps, {
    from: startFrame,
    to: endFrame,
  })
  const highest = samples.reduce((top, sample) => (sample.speed > top.speed ? sample : top), {
    frame: 0,
    speed: 0,
  })
  if (highest.speed === 0) return
  const { height } = GraphValueStore.getState()
  const yOf = (speed: number) => height - (speed / highest.speed) * height * SPEED_SHARE
  context.fillStyle = fill
  context.beginPath()
  context.moveTo(frameToX(firstOf(samples).frame), height)
  for (const { frame, speed } of samples) context.lineTo(frameToX(frame), yOf(speed))
  context.lineTo(frameToX(lastOf(samples).frame), height)
  context.fill()

  context.fillStyle = text
  context.font = `400 10px ${getComputedStyle(context.canvas).fontFamily}`
  context.textAlign = 'center'
  context.textBaseline = 'bottom'
  const unit = axisProxyOf(property)?.property === 'scale' ? '%' : 'px'
  context.fillText(`${Math.round(highest.speed)} ${unit}/s`, frameToX(highest.frame), yOf(highest.speed) - 2)
}

function proceduralCurveOf({ item, keyframes }: KeySheet, { property }: KeyRow): Point[] {
  const { startFrame, endFrame, width } = KeyframeViewStore.getState()
  return sampleProceduralCurve({
    item,
    property,
    keyframes,
    canvas: openTimelineCanvas(),
    fromFrame: Math.floor(startFrame),
    toFrame: Math.ceil(endFrame),
    step: ((endFrame - startFrame) / Math.max(1, width)) * SAMPLE_PX,
  }).map(({ frame, value }) => ({ x: frameToX(frame), y: valueToY(value) }))
}

function paintValueLines(
  context: CanvasRenderingContext2D,
  property: string,
  { line, text }: { line: string; text: string },
): void {
  const { min, max, height } = GraphValueStore.getState()
  const { width } = KeyframeViewStore.getState()
  const step = roundStep(((max - min) * CLOSEST_LINES_PX) / height)
  context.strokeStyle = line
  context.fillStyle = text
  context.lineWidth = 1
  context.font = `400 10px ${getComputedStyle(context.canvas).fontFamily}`
  context.textAlign = 'right'
  context.textBaseline = 'bottom'
  context.beginPath()
  for (let value = Math.ceil(min / step) * step; value <= max; value += step) {
    const y = Math.round(valueToY(value)) + 0.5
    context.moveTo(0, y)
    context.lineTo(width, y)
    context.fillText(valueText(property, value), width - LABEL_ROOM_PX, y - 1)
  }
  context.stroke()
}

/** In short pieces: one line that goes up and down hundreds of times takes many times as long. */
function strokeLine(context: CanvasRenderingContext2D, points: readonly Point[]): void {
  for (let from = 0; from < points.length - 1; from += POINTS_A_STROKE) {
    context.beginPath()
    for (const { x, y } of points.slice(from, from + POINTS_A_STROKE + 1)) context.lineTo(x, y)
    context.stroke()
  }
}

/** 1, 2 or 5 times a power of ten. */
function roundStep(least: number): number {
  const power = 10 ** Math.floor(Math.log10(least))
  return power * ([1, 2, 5].find((factor) => factor * power >= least) ?? 10)
}

function distanceToNext(keys: readonly VectorKeyframe[], at: number): number | undefined {
  const [from, to] = [keys[at]?.value, keys[at + 1]?.value]
  return from && to && Math.hypot(to.x - from.x, to.y - from.y)
}
