import type { EasingDirection } from '@quobrix/agent-core/catalogue/easings'

type Curve = (progress: number) => number

export const BACK_OVERSHOOT = 1.70158
export const ELASTIC = { amplitude: 1, period: 0.3, inOutPeriod: 0.45 } as const

/** The overshoot of a curve that turns back in both halves. */
const BACK_IN_OUT_FACTOR = 1.525

/** Penner's equations in their ease-in form. */
export const EASE_IN_CURVES = {
  sine: (p: number) => (p < 1 ? 1 - Math.cos((p * Math.PI) / 2) : 1),
  quad: (p: number) => p * p,
  cubic: (p: number) => p ** 3,
  quart: (p: number) => p ** 4,
  quint: (p: number) => p ** 5,
  expo: (p: number) => (p > 0 ? 2 ** (10 * (p - 1)) : 0),
  circ: (p: number) => 1 - Math.sqrt(1 - p * p),
  bounce: (p: number) => 1 - bounceOut(1 - p),
} satisfies Record<string, Curve>

/** The curve turned round, or run in and then turned round. */
export function inDirection(easeIn: Curve, direction: EasingDirection): Curve {
  if (direction === 'in') return easeIn
  if (direction === 'out') return (p) => 1 - easeIn(1 - p)
  return (p) => (p < 0.5 ? easeIn(2 * p) / 2 : 1 - easeIn(2 - 2 * p) / 2)
}

export function backEase(progress: number, direction: EasingDirection, overshoot: number): number {
  const reach = direction === 'in-out' ? overshoot * BACK_IN_OUT_FACTOR : overshoot
  return inDirection((p) => p * p * ((reach + 1) * p - reach), direction)(progress)
}

export function elasticEase(
  progress: number,
  direction: EasingDirection,
  amplitude: number,
  period: number,
): number {
  if (progress <= 0 || progress >= 1) return progress
  const reach = Math.max(1, amplitude)
  const shift = (period / (2 * Math.PI)) * Math.asin(1 / reach)
  // Each half of an in-out curve covers the whole swing in half the time.
  const swing: Curve = (p) =>
    p <= 0 ? 0 : -reach * 2 ** (10 * (p - 1)) * Math.sin(((p - 1 - shift) * 2 * Math.PI) / period)
  return inDirection(swing, direction)(progress)
}

function bounceOut(p: number): number {
  const arc = (centre: number, floor: number) => 7.5625 * (p - centre / 2.75) ** 2 + floor
  if (p < 1 / 2.75) return arc(0, 0)
  if (p < 2 / 2.75) return arc(1.5, 0.75)
  if (p < 2.5 / 2.75) return arc(2.25, 0.9375)
  return arc(2.625, 0.984375)
}
