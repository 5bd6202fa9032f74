/*
 * Fills in the settings an easing needs to be shown or edited, and draws its curve as an SVG path.
 * A newly chosen easing gets its start values from defaultEasingConfig, which leaves those with
 * numeric settings to completeEasingConfig.
 */
import type { EasingDefinition, EasingId } from '@quobrix/agent-core/catalogue/easings'
import { bezierAt } from '@/animation/values/bezier'
import { DEFAULT_BEZIER, DEFAULT_SPRING, evaluateEasing } from '@/animation/values/easing'
import { BACK_OVERSHOOT, ELASTIC } from '@/animation/values/easing-families'
import type { EasingConfig } from '@/document/records'

const BEZIER_SEGMENTS = 48
const CURVE_SEGMENTS = 64
const STEPS_AT_FIRST = 6

/** What an easing starts with once it is chosen. */
export function defaultEasingConfig({ id, family }: Pick<EasingDefinition, 'id' | 'family'>): EasingConfig {
  if (id === 'steps') return { type: id, steps: { count: STEPS_AT_FIRST, jump: 'end' } }
  if (id === 'custom') {
    const points = [
      { x: 0, y: 0, out: { x: 0.33, y: 0 } },
      { x: 1, y: 1, in: { x: -0.33, y: 0 } },
    ]
    return { type: id, points }
  }
  // These have settings to edit, so they are written out in full; the rest need no more than their
  // type.
  return id === 'spring' || id === 'cubic-bezier' || family === 'back' || family === 'elastic'
    ? completeEasingConfig(id)
    : { type: id }
}

/** With every setting that the stored one leaves out. */
export function completeEasingConfig(
  easing: EasingId,
  config: EasingConfig = { type: easing },
): EasingConfig {
  // The type of the config decides, not the first argument, which counts when no config is given.
  const { type, params } = config
  // The default is copied, so changing the result cannot alter the shared constant.
  if (type === 'cubic-bezier') return { ...config, bezier: config.bezier ?? { ...DEFAULT_BEZIER } }
  if (type === 'spring') return { ...config, spring: config.spring ?? { ...DEFAULT_SPRING } }
  // Stored settings are spread last and win. A missing count becomes 1, not the 6 of a new choice.
  if (type === 'steps') return { ...config, steps: { count: 1, jump: 'end', ...config.steps } }
  if (type.includes('back')) return { ...config, params: { overshoot: BACK_OVERSHOOT, ...params } }
  if (!type.includes('elastic')) return config
  const period = type.includes('in-out') ? ELASTIC.inOutPeriod : ELASTIC.period
  return { ...config, params: { amplitude: ELASTIC.amplitude, period, ...params } }
}

/** The curve as a path; the scales turn time and value into places. */
export function easingPreviewPath(
  config: EasingConfig,
  toX: (time: number) => number,
  toY: (value: number) => number,
): string {
  // A bezier is sampled along its own parameter, which yields time and value together; other
  // easings are sampled at even times.
  const { type, bezier } = config
  const points =
    type === 'cubic-bezier' && bezier
      ? sample(BEZIER_SEGMENTS, (t) => [
          bezierAt(t, 0, bezier.x1, bezier.x2, 1),
          bezierAt(t, 0, bezier.y1, bezier.y2, 1),
        ])
      : sample(CURVE_SEGMENTS, (t) => [t, evaluateEasing(t, config)])
  return points
    .map(([x, y], at) => `${at === 0 ? 'M' : 'L'}${toX(x).toFixed(2)} ${toY(y).toFixed(2)}`)
    .join('')
}

function sample(segments: number, pointAt: (t: number) => [number, number]): [number, number][] {
  // One more point than segments, so both 0 and 1 are included: 48 segments give 49 points.
  return Array.from({ length: segments + 1 }, (_, at) => pointAt(at / segments))
}
