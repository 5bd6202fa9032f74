/*
 * Judges the size and rate of a canvas, and cleans stored motion blur. Canvas values outside their
 * range are reported as a reason, while motion blur numbers are moved to the nearest bound. The
 * limits for motion blur stand in one table, which also decides which fields are read and in what
 * order.
 */
import { projectFpsSchema } from '@quobrix/agent-core/fields'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason } from '@/base/text-error'
import type { MotionBlurSettings } from '../records'

/**
 * Both bounds belong to the range.
 */
const CANVAS_LIMITS = { side: [16, 7680], fps: [1, 240] } as const

/** Degrees, then pictures a frame. */
export const MOTION_BLUR_LIMITS = {
  shutterAngle: [0, 720],
  shutterPhase: [-360, 360],
  samplesPerFrame: [2, 64],
  adaptiveSampleLimit: [2, 128],
} as const satisfies Record<keyof MotionBlurSettings, readonly [number, number]>

/** Why the size or rate cannot be worked with; null when it can. */
export function checkCanvas({
  width,
  height,
  fps,
}: {
  width: number
  height: number
  fps: number
}): Reason | null {
  const [smallest, largest] = CANVAS_LIMITS.side
  const isSide = (side: number) => Number.isInteger(side) && side >= smallest && side <= largest
  if (!isSide(width) || !isSide(height)) {
    return newReason('errors.canvasSide', { smallest, largest })
  }
  const [slowest, fastest] = CANVAS_LIMITS.fps
  // NaN fails both comparisons, so it ends in the reason and not in null.
  return fps >= slowest && fps <= fastest ? null : newReason('errors.canvasRate', { slowest, fastest })
}

export function isSupportedProjectFps(fps: number): boolean {
  return projectFpsSchema.safeParse(fps).success
}

/** Undefined when nothing is set. */
export function normalizeMotionBlur(value: unknown): MotionBlurSettings | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const given = value as Partial<Record<keyof MotionBlurSettings, unknown>>
  const settings: MotionBlurSettings = {}
  // The order of the table matters: samplesPerFrame has to be settled before adaptiveSampleLimit,
  // which takes it as its lower bound.
  for (const field of Object.keys(MOTION_BLUR_LIMITS) as (keyof MotionBlurSettings)[]) {
    const number = given[field]
    // An unusable field is left out and does not spoil the others.
    if (typeof number !== 'number' || !Number.isFinite(number)) continue
    const [low, high] = MOTION_BLUR_LIMITS[field]
    const isCount = field === 'samplesPerFrame' || field === 'adaptiveSampleLimit'
    // With 16 samples a frame, a limit of 8 becomes 16; without samplesPerFrame the table's 2
    // holds.
    const lowest = field === 'adaptiveSampleLimit' ? (settings.samplesPerFrame ?? low) : low
    settings[field] = Math.min(high, Math.max(lowest, isCount ? Math.round(number) : number))
  }
  return Object.keys(settings).length > 0 ? settings : undefined
}
