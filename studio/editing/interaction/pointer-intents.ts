import { clamp } from '@/base/clamp'
import type { SnapTarget } from '@/document/core/selection-store'
import { FADE_CURVE_X, fadeInCurveValue, fadeOutCurveValue } from '@/document/values/fades'

export type EdgeIntent = 'trim-start' | 'trim-end' | 'ripple-start' | 'ripple-end' | 'roll-start' | 'roll-end'
export type BodyIntent = 'slide-body' | 'slip-body'

const RAZOR_SNAP_PX = 12
const RAZOR_PLAYHEAD_PX = 10

const FADE_OUTLINE_STEPS = 24
const FADE_END_SNAP_PX = 12

interface EdgePointer {
  /** Pixels from the clip's left edge. */
  x: number
  width: number
  hasLeftNeighbor: boolean
  hasRightNeighbor: boolean
  hasStartBridge?: boolean
  hasEndBridge?: boolean
  preferRippleOuterEdges?: boolean
  /** Held a little beyond its zone, so that the cursor does not flicker. */
  currentIntent?: EdgeIntent | null
  edgeZonePx?: number
  rollZonePx?: number
  retentionPx?: number
}

/** What a press near an edge of a clip would do. */
export function edgeIntent(pointer: EdgePointer): EdgeIntent | null {
  const { x, width, preferRippleOuterEdges = false, currentIntent = null } = pointer
  const { edgeZonePx = 12, rollZonePx = 4, retentionPx = 2 } = pointer
  if (width <= 0) return null
  const sides = [
    {
      edge: 'start',
      distance: Math.max(0, x),
      canRoll: pointer.hasLeftNeighbor,
      ripples: preferRippleOuterEdges || pointer.hasStartBridge,
    },
    {
      edge: 'end',
      distance: Math.max(0, width - x),
      canRoll: pointer.hasRightNeighbor,
      ripples: preferRippleOuterEdges || pointer.hasEndBridge,
    },
  ] as const
  const [start, end] = sides
  const intentAt = ({ edge, distance, canRoll, ripples }: (typeof sides)[number], rollReach: number) =>
    `${canRoll && distance <= rollReach ? 'roll' : ripples ? 'ripple' : 'trim'}-${edge}` as const

  const held = sides.find(({ edge }) => currentIntent?.endsWith(`-${edge}`))
  if (held) {
    const other = held === start ? end : start
    const isNear = held.distance <= edgeZonePx + retentionPx && held.distance <= other.distance + retentionPx
    const isRoll = currentIntent?.startsWith('roll')
    if (isNear) return intentAt(held, isRoll ? rollZonePx + retentionPx : Math.max(2, rollZonePx - 2))
  }
  const nearer = start.distance <= end.distance ? start : end
  return nearer.distance > edgeZonePx ? null : intentAt(nearer, rollZonePx)
}

/** On a media clip the label row slides it between its neighbours, what lies below slips its content. */
export function bodyIntent({
  y,
  height,
  labelRowHeight,
  isMediaItem,
  currentIntent = null,
  slideToSlipBufferPx = 8,
  slipToSlideBufferPx = 2,
}: {
  /** Pixels from the clip's top. */
  y: number
  height: number
  labelRowHeight: number
  isMediaItem: boolean
  currentIntent?: BodyIntent | null
  slideToSlipBufferPx?: number
  slipToSlideBufferPx?: number
}): BodyIntent | null {
  const isInside = isMediaItem && height > 0 && y >= 0 && y <= height
  const border = clamp(labelRowHeight, 0, height)
  if (!isInside || border === 0 || border === height) return null
  if (currentIntent === 'slip-body') return y >= border - slipToSlideBufferPx ? 'slip-body' : 'slide-body'
  const reach = currentIntent === 'slide-body' ? border + slideToSlipBufferPx : border
  return y <= reach ? 'slide-body' : 'slip-body'
}

/** Where the razor would cut: with Shift held at a snap target, else at the playhead or under the pointer. */
export function razorPreviewFrame({
  cursorX,
  currentFrame,
  isPlaying,
  frameToPixels,
  pixelsToFrame,
  shiftHeld = false,
  snapTargets = [],
}: {
  cursorX: number
  currentFrame: number
  isPlaying: boolean
  frameToPixels(frame: number): number
  pixelsToFrame(pixels: number): number
  shiftHeld?: boolean
  snapTargets?: readonly SnapTarget[]
}): { splitFrame: number; snappedX: number; snappedToPlayhead: boolean; snappedTarget?: SnapTarget } {
  const at = (splitFrame: number, snappedToPlayhead: boolean) => ({
    splitFrame,
    snappedX: frameToPixels(splitFrame),
    snappedToPlayhead,
  })
  if (shiftHeld) {
    let nearest: SnapTarget | undefined
    let reach = RAZOR_SNAP_PX
    for (const target of snapTargets) {
      const distance = Math.abs(frameToPixels(target.frame) - cursorX)
      if (distance >= reach) continue
      nearest = target
      reach = distance
    }
    if (nearest) return { ...at(nearest.frame, nearest.type === 'playhead'), snappedTarget: nearest }
  }
  const playhead = Math.round(currentFrame)
  const isAtPlayhead = !isPlaying && Math.abs(frameToPixels(playhead) - cursorX) <= RAZOR_PLAYHEAD_PX
  return isAtPlayhead ? at(playhead, true) : at(Math.round(pixelsToFrame(cursorX)), false)
}

interface DrawnFade {
  handle: 'in' | 'out'
  fadePixels: number
  clipWidthPixels: number
}

/** The outline of the sound that a fade takes away, its height in percent of the row; empty without a fade. */
export function fadeCurvePath(fade: DrawnFade & { curve: number; curveX: number }): string {
  const { start, end } = fadeSpan(fade)
  if (end <= start) return ''
  const levelAt = fade.handle === 'in' ? fadeInCurveValue : fadeOutCurveValue
  const curve = Array.from({ length: FADE_OUTLINE_STEPS + 1 }, (_, step): [number, number] => {
    const progress = step / FADE_OUTLINE_STEPS
    return [start + (end - start) * progress, 100 - 100 * levelAt(progress, fade.curve, fade.curveX)]
  })
  const outline: [number, number][] =
    fade.handle === 'in'
      ? [[0, 0], [end, 0], ...curve.toReversed()]
      : [[start, 0], ...curve, [fade.clipWidthPixels, 0]]
  return `M ${outline.map((point) => point.map(shortNumber).join(' ')).join(' L ')} Z`
}

/** The curve that a dragged fade handle gives: louder than a straight fade above it, quieter below. */
export function fadeHandleCurve(
  pointer: DrawnFade & {
    rowHeight: number
    /** Pixels from the clip's left and top. */
    pointerOffsetX: number
    pointerOffsetY: number
  },
): { curve: number; curveX: number } {
  const { handle, fadePixels, rowHeight, pointerOffsetX, pointerOffsetY } = pointer
  if (!(rowHeight > 0) || !Number.isFinite(rowHeight) || fadePixels <= 0) {
    return { curve: 0, curveX: FADE_CURVE_X.default }
  }
  const { start, end } = fadeSpan(pointer)
  const snapReach = Math.min(FADE_END_SNAP_PX, Math.max(0, (end - start) / 2))
  let curveX: number = clamp(
    (pointerOffsetX - start) / Math.max(1, end - start),
    FADE_CURVE_X.min,
    FADE_CURVE_X.max,
  )
  if (pointerOffsetX <= start + snapReach) curveX = FADE_CURVE_X.min
  else if (pointerOffsetX >= end - snapReach) curveX = FADE_CURVE_X.max

  // Near either end the bend moves faster, or the far half of the row would do nothing.
  const exponent = 1 + 2 * (1 - Math.min(1, 5 * Math.min(curveX, 1 - curveX)))
  const height = clamp((pointerOffsetY / rowHeight) * 100, 0, 100)
  const straight = handle === 'in' ? 100 - 100 * curveX : 100 * curveX
  const curve =
    height <= straight
      ? ((straight - height) / Math.max(1, straight)) ** exponent
      : -(((height - straight) / Math.max(1, 100 - straight)) ** exponent)
  return { curve: clamp(curve, -1, 1), curveX }
}

function fadeSpan({ handle, fadePixels, clipWidthPixels }: DrawnFade): { start: number; end: number } {
  const length = clamp(fadePixels, 0, clipWidthPixels)
  return handle === 'in'
    ? { start: 0, end: length }
    : { start: clipWidthPixels - length, end: clipWidthPixels }
}

function shortNumber(value: number): string {
  return String(Number(value.toFixed(2)))
}
