import { clampUnit } from '@/base/clamp'
import type { ItemType } from '../records'

/** Frames count from the clip's first one. */
export interface FadeInput {
  frame: number
  durationInFrames: number
  fadeInFrames?: number
  fadeOutFrames?: number
  /** Frames at the clip's ends that lie outside its content. */
  contentStartOffsetFrames?: number
  contentEndOffsetFrames?: number
  fadeInDelayFrames?: number
  fadeOutLeadFrames?: number
  /** −1 towards silence to 1 towards full; 0 is the straight ramp. */
  fadeInCurve?: number
  fadeOutCurve?: number
  /** Where along the fade the bend sits. */
  fadeInCurveX?: number
  fadeOutCurveX?: number
  /** For crossfades; ignores offsets and curves. */
  useEqualPower?: boolean
}

/** The fades of one stretch of a clip. */
export interface ClipFadeSpan
  extends Pick<
    FadeInput,
    | 'durationInFrames'
    | 'fadeInFrames'
    | 'fadeOutFrames'
    | 'fadeInCurve'
    | 'fadeOutCurve'
    | 'fadeInCurveX'
    | 'fadeOutCurveX'
  > {
  startFrame: number
}

export const FADE_CURVE_X = { min: 0.05, max: 0.95, default: 0.52 } as const

/** The types whose picture can fade. */
export const fadeItemTypes: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'text',
  'subtitle',
  'shape',
  'graphic',
  'lottie',
  'composition',
  'adjustment',
  'model',
])

/** The straight ramp between two opacities. */
export function fadeCurve(from: number, to: number, progress: number): number {
  return from + (to - from) * clampUnit(progress)
}

/** Level 0 to 1 of a fade-in; most bent at `curveX`. */
export function fadeInCurveValue(progress: number, curve = 0, curveX: number = FADE_CURVE_X.default): number {
  const x = clampUnit(progress)
  const bend = Math.min(1, Math.max(-1, curve))
  if (bend === 0) return x
  const bendX = Math.min(FADE_CURVE_X.max, Math.max(FADE_CURVE_X.min, curveX))
  return riseThrough(x, bendX, bendX + bend * (bend > 0 ? 1 - bendX : bendX))
}

export function fadeOutCurveValue(
  progress: number,
  curve = 0,
  curveX: number = FADE_CURVE_X.default,
): number {
  return fadeInCurveValue(1 - clampUnit(progress), curve, 1 - curveX)
}

/** Sound gain 0 to 1. */
export function fadeGainAtFrame(input: FadeInput): number {
  const { frame, durationInFrames: duration } = input
  const fadeIn = Math.min(Math.max(0, input.fadeInFrames ?? 0), duration)
  const fadeOut = Math.min(Math.max(0, input.fadeOutFrames ?? 0), duration)
  if (fadeIn <= 0 && fadeOut <= 0) return 1
  if (input.useEqualPower) return equalPowerGain(frame, duration, fadeIn, fadeOut)

  const startOffset = Math.max(0, Math.min(input.contentStartOffsetFrames ?? 0, duration))
  const endOffset = Math.max(0, Math.min(input.contentEndOffsetFrames ?? 0, duration - startOffset))
  const begin = Math.min(startOffset + Math.max(0, input.fadeInDelayFrames ?? 0), duration)
  const tail = Math.min(endOffset + Math.max(0, input.fadeOutLeadFrames ?? 0), duration - begin)
  const length = duration - begin - tail
  const position = frame - begin
  const outStart = length - fadeOut

  if (fadeIn > 0 && position < 0) return 0
  if (fadeOut > 0 && position > length) return 0
  if (fadeIn > 0 && fadeOut > 0 && fadeIn >= outStart) return triangleGain(position, length, fadeIn)
  if (fadeIn > 0 && position < fadeIn)
    return fadeInCurveValue(position / fadeIn, input.fadeInCurve, input.fadeInCurveX)
  if (fadeOut > 0 && position >= outStart) {
    return fadeOutCurveValue((position - outStart) / fadeOut, input.fadeOutCurve, input.fadeOutCurveX)
  }
  return 1
}

/** Gain of the first span that holds the frame; 1 outside. */
export function clipFadeSpanGain(frame: number, spans?: readonly ClipFadeSpan[]): number {
  const span = spans?.find(
    ({ startFrame, durationInFrames }) => frame >= startFrame && frame < startFrame + durationInFrames,
  )
  return span ? fadeGainAtFrame({ ...span, frame: frame - span.startFrame }) : 1
}

/** A smooth rise from 0 to 1 through one point; it never falls. */
function riseThrough(x: number, pointX: number, pointY: number): number {
  const before = pointY / pointX
  const after = (1 - pointY) / (1 - pointX)
  const slope = before + after > 0 ? (2 * before * after) / (before + after) : 0
  const isBefore = x < pointX
  const width = isBefore ? pointX : 1 - pointX
  const t = (isBefore ? x : x - pointX) / width
  const [from, to] = isBefore ? [0, pointY] : [pointY, 1]
  const [fromSlope, toSlope] = isBefore ? [before, slope] : [slope, after]
  const smooth = t * t * (3 - 2 * t)
  const bow = t * (1 - t) * ((1 - t) * fromSlope - t * toSlope) * width
  return clampUnit(from + (to - from) * smooth + bow)
}

function equalPowerGain(frame: number, duration: number, fadeIn: number, fadeOut: number): number {
  if (fadeIn > 0 && frame < fadeIn) {
    return Math.sin((Math.max(0, frame) / Math.max(fadeIn, 1)) * (Math.PI / 2))
  }
  const outStart = duration - fadeOut
  if (fadeOut > 0 && frame >= outStart) {
    return Math.cos(clampUnit((frame - outStart) / Math.max(fadeOut, 1)) * (Math.PI / 2))
  }
  return 1
}

/** Fades that meet rise to the middle and fall from there. */
function triangleGain(position: number, length: number, fadeIn: number): number {
  const middle = length / 2
  const peak = Math.min(1, middle / Math.max(fadeIn, 1))
  return position <= middle
    ? (position / Math.max(middle, 1)) * peak
    : ((length - position) / Math.max(length - middle, 1)) * peak
}
