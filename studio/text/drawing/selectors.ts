/*
 * Works out how strongly the properties of an animator apply to each unit of a text. The lines are
 * divided into units, selectorAmounts gives one amount for each unit of a selector, and
 * combineAmounts folds the results of several selectors into one value. Their order matters,
 * because the modes build on the total so far and an expression reads what the selectors before it
 * came to. Percentages from the document become shares on the way.
 */
import { runTextSelectorExpression } from '@/animation/drivers/expressions'
import { staggerTiming, textUnits, unitRanks } from '@/animation/presets/text-units'
import { cubicBezierEase, evaluateEasing } from '@/animation/values/easing'
import { valueNoise } from '@/animation/values/value-noise'
import { clampUnit } from '@/base/clamp'
import type { TextSelector, TextUnit } from '@/document/records'

export interface SelectorContext {
  itemId: string
  /** Chance falls alike in all pieces of a cut text. */
  originId?: string
  /** Of the timeline. */
  globalFrame: number
  /** Of the clip. */
  relativeFrame: number
  /**
   * Added to relativeFrame for wiggles: a piece with an age of 30 shows at its frame 0 what an
   * uncut text shows at frame 30.
   */
  ageAtStart?: number
  fps: number
  durationInFrames: number
}

export interface TextSegmentation {
  /** By line and code point; null belongs to no unit. */
  unitOf: readonly (readonly (number | null)[])[]
  unitCount: number
}

/** The share of the properties that applies to each unit; 1 is all of them, below 0 they work backwards. */
export interface SelectorResult {
  selector: TextSelector
  segmentation: TextSegmentation
  /**
   * By unit index of the segmentation above.
   */
  amounts: readonly number[]
  /** Where a wiggle moves each direction on its own. */
  amountsY?: readonly number[]
  amountsZ?: readonly number[]
}

type RangeSelector = Extract<TextSelector, { type: 'range' }>
type WigglySelector = Extract<TextSelector, { type: 'wiggly' }>

/** One division of the text for each kind of unit that the selectors ask for. */
export function segmentText(
  lineTexts: readonly string[],
  units: Iterable<TextUnit>,
): ReadonlyMap<TextUnit, TextSegmentation> {
  // The set divides the text once for each kind, however many selectors share it.
  return new Map([...new Set(units)].map((unit) => [unit, textUnits([...lineTexts], unit)]))
}

export function selectorAmounts(
  selector: TextSelector,
  lineTexts: readonly string[],
  segmentation: TextSegmentation,
  context: SelectorContext,
  earlier: readonly SelectorResult[],
): SelectorResult {
  const { unitCount } = segmentation
  const result = { selector, segmentation }
  switch (selector.type) {
    case 'range':
      return { ...result, amounts: rangeSelectorAmounts(selector, unitCount) }
    case 'stagger': {
      const { starts, duration } = staggerTiming(selector, [...lineTexts], context.durationInFrames)
      const amounts = starts.map((start) => {
        // The floor keeps a duration of 0 from dividing by zero.
        const progress = (context.relativeFrame - start) / Math.max(0.0001, duration)
        const eased = evaluateEasing(progress, selector.easingConfig ?? selector.easing)
        // An entrance starts with the properties in full and lets them go: eased 0.25 leaves 0.75.
        // Otherwise they build up.
        return selector.direction === 'in' ? 1 - eased : eased
      })
      return { ...result, amounts }
    }
    case 'wiggly': {
      const along = (direction: number) => wigglyAmounts(selector, unitCount, context, direction)
      // One series is enough here, since combineAmounts falls back to it for the other directions.
      if (selector.lockDimensions) return { ...result, amounts: along(0) }
      return { ...result, amounts: along(0), amountsY: along(1), amountsZ: along(2) }
    }
    case 'expression': {
      // Scripts work in percent, so a combined 0.4 is handed over as 40. The first selector sees 0
      // for each unit.
      const selectorValues = Array.from(
        { length: unitCount },
        (_, unit) => 100 * combineAmounts(earlier, () => unit, 'amounts'),
      )
      const { globalFrame, fps, itemId, originId = itemId } = context
      const answer = runTextSelectorExpression(itemId, selector.amount, {
        selectorValues,
        globalFrame,
        fps,
        seed: `${originId}:0`,
      })
      // A failing script moves nothing; its editor tells why.
      const values = 'values' in answer ? answer.values : []
      // Values the script leaves out count as 0, so there is an amount for each unit.
      return { ...result, amounts: Array.from({ length: unitCount }, (_, unit) => (values[unit] ?? 0) / 100) }
    }
  }
}

/** What the selectors of an animator come to together, in their order and by their modes. */
export function combineAmounts(
  results: readonly SelectorResult[],
  unitIn: (segmentation: TextSegmentation) => number | null | undefined,
  direction: 'amounts' | 'amountsY' | 'amountsZ',
): number {
  // Left undefined until the first selector, whose mode then chooses what to start from.
  let total: number | undefined
  for (const result of results) {
    const unit = unitIn(result.segmentation)
    // A letter outside any unit counts as 0 but still goes through the mode: under a lone subtract
    // it ends at 1.
    const amount = unit == null ? 0 : ((result[direction] ?? result.amounts)[unit] ?? 0)
    total = combine(total, amount, result.selector.mode)
  }
  // Limited only at the end. Adding 0.8 twice and subtracting 0.6 gives 1, while limiting each
  // step would give 0.4.
  return Math.min(1, Math.max(-1, total ?? 0))
}

/**
 * Treats the unit at position n as the stretch from n to n + 1 and measures how much of it the
 * range covers. With 4 units, 0 to 60 percent becomes 0 to 2.4, so the first two are covered
 * fully, the third by 0.4 and the last not at all.
 */
export function rangeSelectorAmounts(selector: RangeSelector, unitCount: number): number[] {
  const { units, start, end, offset, amount, randomizeOrder, randomSeed = 0 } = selector
  const scale = units === 'percentage' ? Math.max(1, unitCount) / 100 : 1
  const from = (start + offset) * scale
  const to = (end + offset) * scale
  // Start and end may come in either order.
  const low = Math.min(from, to)
  const high = Math.max(from, to)
  const span = Math.max(0.0001, high - low)
  // In random order a unit is judged by its drawn position instead of its index; the seed goes
  // into that draw.
  const positions = unitRanks(randomizeOrder ? 'random' : 'forward', unitCount, randomSeed)
  return positions.map((position) => {
    const coverage = Math.max(0, Math.min(position + 1, high) - Math.max(position, low))
    const middle =
      coverage > 0 ? (Math.max(position, low) + Math.min(position + 1, high)) / 2 : position + 0.5
    // Tells units before the range from those after it, which the ramps need outside their slope.
    const side = coverage > 0 ? 0 : position + 1 <= low ? -1 : 1
    const value = shapeValue(selector, coverage, (middle - low) / span, side)
    return (easeAmount(selector, value) * amount) / 100
  })
}

function shapeValue(
  { shape, smoothness }: RangeSelector,
  covered: number,
  place: number,
  side: number,
): number {
  const c = clampUnit(covered)
  const x = clampUnit(place)
  switch (shape) {
    case 'square': {
      // Smoothness widens the step around half coverage. At 100 the value equals the coverage, at
      // 50 a coverage of 0.4 gives (0.4 - 0.25) / 0.5 = 0.3, and at 0 the floor leaves an almost
      // hard step without dividing by zero.
      const softness = Math.min(1, Math.max(0.0001, smoothness / 100))
      return clampUnit((c - (0.5 - softness / 2)) / softness)
    }
    case 'ramp-up':
      // Holds 0 before the range and 1 after it; ramp-down is the mirror image.
      return side === 0 ? c * x : side > 0 ? 1 : 0
    case 'ramp-down':
      return side === 0 ? c * (1 - x) : side < 0 ? 1 : 0
    case 'triangle':
      return c * (1 - Math.abs(2 * x - 1))
    case 'round':
      return c * Math.sqrt(Math.max(0, 1 - (2 * x - 1) ** 2))
    case 'smooth':
      return (c * (1 - Math.cos(2 * Math.PI * x))) / 2
  }
}

/**
 * Each ease moves one control point, along x when positive and along y when negative. An easeLow
 * of 50 puts the first at (0.5, 0) for a slow start, and -50 at (0, 0.5) for a quick one.
 */
function easeAmount({ easeLow, easeHigh }: RangeSelector, value: number): number {
  if (easeLow === 0 && easeHigh === 0) return value
  const low = easeLow / 100
  const high = easeHigh / 100
  return cubicBezierEase(clampUnit(value), {
    x1: Math.max(low, 0),
    y1: Math.max(-low, 0),
    x2: 1 - Math.max(high, 0),
    y2: 1 + Math.min(high, 0),
  })
}

/** Seeds of the directions and units of a wiggle lie this far apart. */
const SEED_STEP = 7919

function wigglyAmounts(
  selector: WigglySelector,
  unitCount: number,
  { relativeFrame, ageAtStart = 0, fps }: SelectorContext,
  direction: number,
): number[] {
  const { minAmount, maxAmount, correlation, randomSeed, temporalPhase, spatialPhase } = selector
  // A phase of 360 degrees moves the wiggle on by one step of its noise.
  const time = ((relativeFrame + ageAtStart) / fps) * selector.wigglesPerSecond + temporalPhase / 360
  const shared = randomSeed + direction * SEED_STEP
  return Array.from({ length: unitCount }, (_, unit) => {
    const unitTime = time + (spatialPhase / 360) * unit
    const together = valueNoise(shared, unitTime)
    // Directions take up 0 to 2 steps and units go in threes from 3, so no unit shares a seed with
    // another unit, direction or common noise.
    const alone = valueNoise(shared + (unit + 1) * SEED_STEP * 3, unitTime)
    // At a correlation of 100 all units follow the common noise, at 0 each follows its own.
    const noise = alone + ((together - alone) * correlation) / 100
    // Maps noise from -1 to 1 onto the range: between -100 and 100, a noise of 0.5 gives 50
    // percent, or 0.5.
    return (minAmount + ((noise + 1) / 2) * (maxAmount - minAmount)) / 100
  })
}

/**
 * The first selector starts from 0 where its mode builds up and from 1 where it takes away. A
 * first amount of 0.3 therefore gives 0.3 under add or intersect and 0.7 under subtract.
 */
function combine(total: number | undefined, amount: number, mode: TextSelector['mode']): number {
  switch (mode) {
    case 'add':
      return (total ?? 0) + amount
    case 'subtract':
      return (total ?? 1) - amount
    case 'intersect':
      return (total ?? 1) * amount
    case 'min':
      return Math.min(total ?? 1, amount)
    case 'max':
      return Math.max(total ?? 0, amount)
    case 'difference':
      return Math.abs((total ?? 0) - amount)
  }
}
