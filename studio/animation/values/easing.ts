/*
 * Turns progress between two keyframes into an eased share, and translates easings between ids,
 * written names, editor presets and Bézier handles. `evaluateEasing` is the entry for playback: it
 * clamps progress, tries the table of curves without settings, then hands over to a solver with
 * the config's settings or their defaults. `resolveEasingName` and `easingName` are meant as a
 * pair, so a change to the written form touches both. Presets become key settings through
 * `resolveEasingPresetConfig` and are recognised again by `isEasingPresetActive`. The module keeps
 * no changing state; its tables are built once on load.
 */
import {
  EASING_ALIAS_TO_ID,
  type EasingId,
  easingDefinition,
  isEasingId,
} from '@quobrix/agent-core/catalogue/easings'
import { clamp, clampUnit } from '@/base/clamp'
import { hasFour } from '@/base/known-entries'
import type { EasingConfig } from '@/document/records'
import { customCurveEase } from './custom-curve'
import {
  BACK_OVERSHOOT,
  backEase,
  EASE_IN_CURVES,
  ELASTIC,
  elasticEase,
  inDirection,
} from './easing-families'

export type BezierHandles = NonNullable<EasingConfig['bezier']>
export type SpringSettings = NonNullable<EasingConfig['spring']>

export const DEFAULT_BEZIER: Readonly<BezierHandles> = { x1: 0.42, y1: 0, x2: 0.58, y2: 1 }
export const DEFAULT_SPRING: Readonly<SpringSettings> = { tension: 170, friction: 26, mass: 1 }

/**
 * After four decay times the envelope is down to e⁻⁴, about 0.018, so the step to exactly 1 at the
 * end of the segment is hardly visible.
 */
const SPRING_DECAY_TIMES = 4
const HIGHEST_SPRING_VALUE = 1.2
/** Handles and springs closer than this are the same. */
const SAME_SETTING = 1e-4

export type EasingPreset = { name: string } & (
  | { type: 'Easing'; easing: EasingId; easingConfig?: EasingConfig }
  | { type: 'Easing'; bezier: BezierHandles }
  | { type: 'Spring'; spring: SpringSettings }
)

export type EasingPresetDirection = 'in' | 'out' | 'inout' | 'other'

/** What the keyframe editor offers, in its order. */
export const easingPresetLists: { easing: readonly EasingPreset[]; spring: readonly EasingPreset[] } = {
  easing: [
    { type: 'Easing', name: 'Linear', easing: 'linear' },
    bezierPreset('In', 0.42, 0, 1, 1),
    bezierPreset('Out', 0, 0, 0.58, 1),
    bezierPreset('In Out', 0.42, 0, 0.58, 1),
    bezierPreset('Smooth In', 0.5, 0, 0.9, 0.5),
    bezierPreset('Smooth Out', 0.1, 0.5, 0.2, 1),
    bezierPreset('Smooth In Out', 0.6, 0, 0.2, 1),
    bezierPreset('Sharp In', 0.8, 0, 1, 0.3),
    bezierPreset('Sharp Out', 0, 0.7, 0.2, 1),
    bezierPreset('Sharp In Out', 0.9, 0, 0.1, 1),
    { type: 'Easing', name: 'Anticipate In', easing: 'ease-in-back' },
    { type: 'Easing', name: 'Overshoot Out', easing: 'ease-out-back' },
    { type: 'Easing', name: 'Overshoot In Out', easing: 'ease-in-out-back' },
    { type: 'Easing', name: 'Elastic Out', easing: 'ease-out-elastic' },
    { type: 'Easing', name: 'Bounce', easing: 'ease-out-bounce' },
  ],
  spring: [
    { type: 'Spring', name: 'Gentle', spring: { tension: 120, friction: 14, mass: 1 } },
    { type: 'Spring', name: 'Default', spring: DEFAULT_SPRING },
    { type: 'Spring', name: 'Snappy', spring: { tension: 210, friction: 20, mass: 1 } },
    { type: 'Spring', name: 'Wobbly', spring: { tension: 180, friction: 12, mass: 1 } },
    { type: 'Spring', name: 'Heavy', spring: { tension: 170, friction: 26, mass: 3 } },
  ],
}

/** The eased share of the way from a key to the next; for a key pass `key.easingConfig ?? key.easing`. */
export function evaluateEasing(progress: number, easing: EasingConfig | EasingId): number {
  // NaN fails the comparison and becomes 0 too, so the curves below get a number from 0 to 1.
  const p = progress > 0 ? Math.min(1, progress) : 0
  const id = typeof easing === 'string' ? easing : easing.type
  if (id === 'linear') return p
  const curve = PLAIN_CURVES.get(id)
  if (curve) return curve(p)
  // A bare id carries no settings; the empty object lets the defaults below apply.
  const config: Partial<EasingConfig> = typeof easing === 'string' ? {} : easing
  switch (id) {
    case 'cubic-bezier':
      return cubicBezierEase(p, config.bezier ?? DEFAULT_BEZIER)
    case 'spring':
      return springEase(p, config.spring ?? DEFAULT_SPRING)
    case 'steps':
      return stepEase(p, config.steps?.count ?? 1, config.steps?.jump ?? 'end')
    case 'custom':
      return customCurveEase(p, config.points ?? [])
  }
  // What is left is read as back when the id ends so, and as elastic otherwise. A new id with
  // settings of its own needs a branch before this line.
  const direction = easingDefinition(id)?.direction ?? 'in'
  if (id.endsWith('-back')) return backEase(p, direction, config.params?.overshoot ?? BACK_OVERSHOOT)
  const fallback = direction === 'in-out' ? ELASTIC.inOutPeriod : ELASTIC.period
  return elasticEase(
    p,
    direction,
    config.params?.amplitude ?? ELASTIC.amplitude,
    config.params?.period ?? fallback,
  )
}

/** The handles' y may leave 0 to 1; the ends are exact. */
export function cubicBezierEase(progress: number, { x1, y1, x2, y2 }: Readonly<BezierHandles>): number {
  if (progress <= 0) return 0
  if (progress >= 1) return 1
  // Coefficients of the cubic with its ends fixed at 0 and 1. For x1 = 0.42 and x2 = 1 they are cx
  // = 1.26, bx = 0.48 and ax = -0.74, which add up to 1, so x(1) = 1.
  const cx = 3 * x1
  const bx = 3 * (x2 - x1) - cx
  const ax = 1 - cx - bx
  const cy = 3 * y1
  const by = 3 * (y2 - y1) - cy
  const ay = 1 - cy - by
  const xAt = (t: number) => ((ax * t + bx) * t + cx) * t
  const yAt = (t: number) => ((ay * t + by) * t + cy) * t

  let t = progress
  // Newton's method looks for the t whose x equals progress, starting at progress itself because x
  // and t are often close.
  for (let round = 0; round < 8; round++) {
    const error = xAt(t) - progress
    if (Math.abs(error) < 1e-12) return yAt(t)
    const slope = (3 * ax * t + 2 * bx) * t + cx
    // Dividing by a nearly flat slope would throw t far away, so bisection takes over.
    if (Math.abs(slope) < 1e-6) break
    t = clampUnit(t - error / slope)
  }
  // Halving works because x does not fall as t grows, which holds while x1 and x2 lie within 0 to
  // 1. Forty rounds narrow t to about 1e-12.
  let low = 0
  let high = 1
  for (let round = 0; round < 40; round++) {
    const middle = (low + high) / 2
    if (xAt(middle) < progress) low = middle
    else high = middle
  }
  return yAt((low + high) / 2)
}

/** An oscillator released towards 1; the segment spans four of its decay times. */
export function springEase(progress: number, { tension, friction, mass }: Readonly<SpringSettings>): number {
  if (progress <= 0) return 0
  if (progress >= 1) return 1
  // Written as a negation so that NaN settings also end here. A spring without positive settings
  // has no decay time to scale by and runs linearly.
  if (!(tension > 0 && friction > 0 && mass > 0)) return progress
  const omega = Math.sqrt(tension / mass)
  // The damping ratio: below 1 the spring swings past its target, above 1 it creeps up to it.
  // Tension 170, friction 26 and mass 1 give about 0.997, just short of the border.
  const damping = friction / (2 * Math.sqrt(tension * mass))
  const value = springValue(progress * SPRING_DECAY_TIMES, omega, damping)
  // Loose springs would pass far beyond the target, so the value is cut to the range 0 to 1.2.
  return Math.min(HIGHEST_SPRING_VALUE, Math.max(0, value))
}

/** `cubic-bezier(…)`, ids, the aliases of the tweening library and its dotted forms such as `back.out(1.7)`. */
export function resolveEasingName(name: string): EasingConfig | null {
  if (isEasingId(name)) return { type: name }
  // Without brackets the pattern fails, `head` falls back to the whole name and `bracket` stays
  // undefined. `back.out(1.7)` splits into `back.out` and `1.7`.
  const [, head = name, bracket] = /^([^(]*)\(([^)]*)\)$/.exec(name) ?? []
  // `Number('')` is 0, so a blank part is made NaN by hand; otherwise `back.out()` would ask for
  // an overshoot of 0 instead of the default.
  const values = bracket?.split(',').map((part) => (part.trim() === '' ? Number.NaN : Number(part))) ?? []
  if (head === 'cubic-bezier') return bezierOfValues(values)
  if (head === 'steps' && bracket !== undefined) return stepsOfValues(values)
  const alias = bracket === undefined && EASING_ALIAS_TO_ID.get(name)
  if (alias) return { type: alias }

  const [, family, direction] = /^([a-z]+\d?)\.(in|out|inOut|in-out)$/.exec(head) ?? []
  if (!family || !direction) return null
  const suffix = direction === 'inOut' ? 'in-out' : direction
  // `power4.inOut` becomes `ease-in-out-quint`; a family missing from the map keeps its own name,
  // and `isEasingId` then decides whether the result exists.
  const type = `ease-${suffix}-${FAMILY_OF_TWEEN_NAME.get(family) ?? family}`
  if (!isEasingId(type)) return null
  // Unusable values become undefined but keep their place, so `elastic.out(, 0.4)` still sets the
  // period.
  const [first, second] = values.map((value) => (Number.isFinite(value) ? value : undefined))
  if (family === 'back' && first !== undefined) return { type, params: { overshoot: clamp(first, 0, 10) } }
  if (family !== 'elastic' || (first === undefined && second === undefined)) return { type }
  // Spreading `false` adds nothing, so a setting that was not given is absent from `params`. The
  // lower limit of the period keeps `elasticEase` from dividing by zero.
  return {
    type,
    params: {
      ...(first !== undefined && { amplitude: clamp(first, 1, 10) }),
      ...(second !== undefined && { period: clamp(second, 0.01, 10) }),
    },
  }
}

/** The name that `resolveEasingName` reads back; settings that no name can tell are left out. */
export function easingName(easing: EasingId, config?: EasingConfig): string {
  // A config of another type says nothing about this easing, so the bare id is the answer.
  if (config?.type !== easing) return easing
  const { bezier, steps, params } = config
  if (easing === 'cubic-bezier' && bezier) {
    return `cubic-bezier(${[bezier.x1, bezier.y1, bezier.x2, bezier.y2].map(shortNumber).join(', ')})`
  }
  if (easing === 'steps' && steps && steps.jump === 'end') return `steps(${steps.count})`
  const definition = easingDefinition(easing)
  const family = definition?.family
  if (!params || (family !== 'back' && family !== 'elastic')) return easing
  const direction = definition?.direction === 'in-out' ? 'inOut' : definition?.direction
  const values =
    family === 'back'
      ? [params.overshoot ?? BACK_OVERSHOOT]
      : [params.amplitude ?? ELASTIC.amplitude, params.period ?? ELASTIC.period]
  return `${family}.${direction}(${values.map(shortNumber).join(', ')})`
}

export function easingPresetDirection(name: string): EasingPresetDirection {
  const words = name.toLowerCase()
  // Has to come first, because `Smooth In Out` also ends in ` out`.
  if (words.includes('in out')) return 'inout'
  if (words === 'in' || words.startsWith('in ')) return 'in'
  return words === 'out' || words.startsWith('out ') || words.endsWith(' out') ? 'out' : 'other'
}

/** What a key receives from a preset. */
export function resolveEasingPresetConfig(preset: EasingPreset): {
  easing: EasingId
  easingConfig: EasingConfig
} {
  if ('easing' in preset) {
    return { easing: preset.easing, easingConfig: preset.easingConfig ?? { type: preset.easing } }
  }
  // The settings are copied, so editing the key's config leaves the shared preset, and
  // `DEFAULT_SPRING` with it, unchanged.
  return 'spring' in preset
    ? { easing: 'spring', easingConfig: { type: 'spring', spring: { ...preset.spring } } }
    : { easing: 'cubic-bezier', easingConfig: { type: 'cubic-bezier', bezier: { ...preset.bezier } } }
}

/** The handles under which the curve is shown; a straight line where no Bézier comes near it. */
export function easingBezierOf(easing: EasingId, config?: EasingConfig): BezierHandles {
  if (config?.type === 'cubic-bezier' && config.bezier) return config.bezier
  if (easing === 'cubic-bezier') return DEFAULT_BEZIER
  const definition = easingDefinition(easing)
  // The plain `ease-in`, `ease-out` and `ease-in-out` are evaluated as quad curves, and the
  // handles follow suit.
  const family = definition?.family === 'legacy' ? 'quad' : definition?.family
  const handles = BEZIER_OF_FAMILY.get(family ?? '')
  if (!handles || !definition || definition.direction === 'none') return { x1: 0, y1: 0, x2: 1, y2: 1 }
  const [x1, y1, x2, y2] = definition.direction === 'in-out' ? handles.inOut : handles.in
  // Turning the curve round by half a turn swaps the handles and mirrors both axes: quad in, 0.33,
  // 0, 0.67, 0.33, becomes 0.33, 0.67, 0.67, 1.
  return definition.direction === 'out'
    ? { x1: 1 - x2, y1: 1 - y2, x2: 1 - x1, y2: 1 - y1 }
    : { x1, y1, x2, y2 }
}

/** Whether a key has the easing that the preset would give it. */
export function isEasingPresetActive(preset: EasingPreset, easing: EasingId, config?: EasingConfig): boolean {
  if (easing === 'hold') return false
  if ('easing' in preset) {
    // Compares texts, so the order of the fields counts as well as their values. A key without a
    // config is treated as having the bare type.
    const own = JSON.stringify(config ?? { type: easing })
    return preset.easing === easing && own === JSON.stringify(preset.easingConfig ?? { type: preset.easing })
  }
  if ('spring' in preset) return config?.type === 'spring' && isSameSetting(config.spring, preset.spring)
  // Compares the handles as shown, so a `cubic-bezier` key without a config matches `In Out`,
  // whose handles equal `DEFAULT_BEZIER`.
  return easing !== 'spring' && isSameSetting(easingBezierOf(easing, config), preset.bezier)
}

type FourNumbers = readonly [x1: number, y1: number, x2: number, y2: number]

/** Fitted to the curves; the ease-out form is the ease-in form turned round. */
const BEZIER_OF_FAMILY: ReadonlyMap<string, { in: FourNumbers; inOut: FourNumbers }> = new Map([
  ['sine', { in: [0.36, 0, 0.68, 0.5], inOut: [0.36, 0, 0.64, 1] }],
  ['quad', { in: [0.33, 0, 0.67, 0.33], inOut: [0.45, 0, 0.55, 1] }],
  ['cubic', { in: [0.33, 0, 0.67, 0], inOut: [0.65, 0, 0.35, 1] }],
  ['quart', { in: [0.43, 0, 0.73, -0.06], inOut: [0.77, 0, 0.23, 1] }],
  ['quint', { in: [0.56, 0, 0.78, -0.07], inOut: [0.84, 0, 0.16, 1] }],
  ['expo', { in: [0.7, 0, 0.85, 0.02], inOut: [0.9, 0, 0.1, 1] }],
  ['circ', { in: [0.5, 0, 0.99, 0.39], inOut: [0.78, 0, 0.22, 1] }],
  ['back', { in: [0.33, 0, 0.67, -0.57], inOut: [0.72, -0.55, 0.28, 1.55] }],
])

/** Curves without settings. */
const PLAIN_CURVES: ReadonlyMap<EasingId, (progress: number) => number> = new Map<
  EasingId,
  (progress: number) => number
>([
  ['hold', (p) => (p < 1 ? 0 : 1)],
  ['ease-in', EASE_IN_CURVES.quad],
  ['ease-out', inDirection(EASE_IN_CURVES.quad, 'out')],
  ['ease-in-out', inDirection(EASE_IN_CURVES.quad, 'in-out')],
  ...(Object.keys(EASE_IN_CURVES) as (keyof typeof EASE_IN_CURVES)[]).flatMap((family) =>
    (['in', 'out', 'in-out'] as const).map(
      (direction) => [`ease-${direction}-${family}`, inDirection(EASE_IN_CURVES[family], direction)] as const,
    ),
  ),
])

/**
 * The number is one less than the exponent: `power1` is p², `power4` is p⁵.
 */
const FAMILY_OF_TWEEN_NAME: ReadonlyMap<string, string> = new Map([
  ['power1', 'quad'],
  ['power2', 'cubic'],
  ['power3', 'quart'],
  ['power4', 'quint'],
  ['strong', 'quint'],
])

/**
 * Position of a spring that starts at rest at 0 and is drawn to 1, with time counted in its own
 * decay times. Ratio 1 needs its own formula, since the other two would divide by zero there.
 */
function springValue(decayTimes: number, omega: number, damping: number): number {
  if (damping === 1) return 1 - Math.exp(-decayTimes) * (1 + decayTimes)
  if (damping > 1) {
    const root = Math.sqrt(damping * damping - 1)
    const slow = -omega * (damping - root)
    const fast = -omega * (damping + root)
    // The slower of the two decays sets the time scale. By the faster one, a heavily damped spring
    // would still be far from 1 at the end of the segment.
    const seconds = decayTimes / -slow
    return 1 - (fast * Math.exp(slow * seconds) - slow * Math.exp(fast * seconds)) / (fast - slow)
  }
  const seconds = decayTimes / (damping * omega)
  const swing = omega * Math.sqrt(1 - damping * damping)
  // This share of sine cancels the speed at time 0, so the spring starts from rest.
  const sine = ((damping * omega) / swing) * Math.sin(swing * seconds)
  return 1 - Math.exp(-decayTimes) * (Math.cos(swing * seconds) + sine)
}

/** The step function of CSS. */
function stepEase(progress: number, count: number, jump: NonNullable<EasingConfig['steps']>['jump']): number {
  const steps = Math.max(1, Math.round(count))
  // `none` includes both 0 and 1 as levels and so has one jump fewer, `both` one more. The minimum
  // of 1 avoids a division by zero for a single step with `none`.
  const jumps = Math.max(1, jump === 'none' ? steps - 1 : jump === 'both' ? steps + 1 : steps)
  const taken = Math.floor(progress * steps) + (jump === 'start' || jump === 'both' ? 1 : 0)
  // At progress 1, four steps with `start` count 4 + 1 = 5 and are capped at 4, giving 1.
  return Math.min(jumps, taken) / jumps
}

function isSameSetting<Setting extends object>(a: Setting | undefined, b: Setting): boolean {
  // A missing setting turns into NaN, fails the comparison and counts as different.
  return Object.entries(b).every(
    ([name, value]) => Math.abs(Number(a?.[name as keyof Setting]) - Number(value)) <= SAME_SETTING,
  )
}

function bezierPreset(name: string, x1: number, y1: number, x2: number, y2: number): EasingPreset {
  return { type: 'Easing', name, bezier: { x1, y1, x2, y2 } }
}

function bezierOfValues(values: readonly number[]): EasingConfig | null {
  if (!hasFour(values) || !values.every(Number.isFinite)) return null
  const [x1, y1, x2, y2] = values
  // Outside this range x could run backwards over t and one progress would have several values.
  // The y values are free, which allows overshoot.
  if (x1 < 0 || x1 > 1 || x2 < 0 || x2 > 1) return null
  return { type: 'cubic-bezier', bezier: { x1, y1, x2, y2 } }
}

function stepsOfValues([count, ...others]: readonly number[]): EasingConfig | null {
  // `steps(4, start)` is refused as a whole rather than read without its second value.
  if (count === undefined || !Number.isInteger(count) || count < 0 || others.length > 0) return null
  return { type: 'steps', steps: { count: clamp(count, 1, 100), jump: 'end' } }
}

function shortNumber(value: number): string {
  // Five decimals hide floating-point noise, and going back through `Number` drops trailing zeros:
  // 2.50000 is written as 2.5.
  return String(Number(value.toFixed(5)))
}
