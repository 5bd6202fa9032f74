/** What shapes and text animators may hold: in the arguments of tools, stored projects, keys and panels alike. */
export type NumberLimits = readonly [low: number, high: number]

/**
 * Opacities use this range of 0 to 1, not PERCENT; a gradient stop mixes both, with its position
 * in percent.
 */
const SHARE = [0, 1] as const
const PERCENT = [0, 100] as const
/**
 * Ten full turns of 360 degrees either way.
 */
const TURNS = [-3600, 3600] as const
const LENGTH = [0, 10_000] as const
const OFFSET = [-10_000, 10_000] as const
const STRENGTH = [0, 1000] as const
/** Percent of the box. */
const PLACE = [-1000, 1000] as const

export const OUTLINE_LIMITS = {
  cornerRadius: LENGTH,
  points: [3, 100],
  innerRadius: [0.01, 1],
} as const

/**
 * Grouped by operator because a field name alone does not fix the range: 'amount' runs to 1000
 * either way for offset, but to 100 for puckerBloat.
 */
export const OPERATOR_LIMITS = {
  offset: { amount: [-1000, 1000], miterLimit: [1, 100] },
  roundCorners: { radius: LENGTH },
  zigZag: { size: STRENGTH, ridges: [0, 100] },
  puckerBloat: { amount: [-100, 100] },
  twist: { angle: TURNS, centerX: PLACE, centerY: PLACE },
  wiggle: { size: STRENGTH, detail: [1, 20], speed: [0, 100], correlation: PERCENT, seed: [0, 99_999] },
} as const

/**
 * The names match the shapeRepeater fields that can be keyed. Copies and scale start at 1, so
 * neither can reach zero.
 */
export const REPEATER_LIMITS = {
  copies: [1, 100],
  offset: [-100, 100],
  positionX: OFFSET,
  positionY: OFFSET,
  rotation: TURNS,
  scale: [1, 1000],
  anchorX: OFFSET,
  anchorY: OFFSET,
  startOpacity: SHARE,
  endOpacity: SHARE,
} as const

/** Another shape in the box of its parent. */
export const PART_LIMITS = {
  x: PLACE,
  y: PLACE,
  width: [0, 1000],
  height: [0, 1000],
  rotation: TURNS,
} as const

/**
 * The dash offset reaches ten times the longest dash, in both directions, which leaves room to key
 * it over a long run.
 */
export const EXTRA_STROKE_LIMITS = {
  width: [0, 1000],
  opacity: SHARE,
  dash: LENGTH,
  gap: LENGTH,
  dashOffset: [-100_000, 100_000],
} as const

export const GRADIENT_STOP_LIMITS = { position: PERCENT, opacity: SHARE } as const

/** An expression, also that of a selector. */
export const MAX_EXPRESSION_LENGTH = 2048

/**
 * Plain maximums, not pairs of low and high like the limits around them.
 */
export const TEXT_ANIMATOR_LIMITS = {
  animators: 8,
  selectors: 8,
  nameLength: 80,
} as const

/**
 * Smoothness and the two eases have limits here but no lane key, while start, end and offset can
 * be keyed and have no entry here.
 */
export const SELECTOR_LIMITS = {
  amount: [-100, 100],
  smoothness: PERCENT,
  easeHigh: [-100, 100],
  easeLow: [-100, 100],
  maxAmount: [-100, 100],
  minAmount: [-100, 100],
  wigglesPerSecond: [0, 60],
  correlation: PERCENT,
  temporalPhase: [-100_000, 100_000],
  spatialPhase: [-100_000, 100_000],
} as const

/** Viewing distance, px. */
export const TEXT_PERSPECTIVE_LIMITS = [50, 100_000] as const
