/*
 * Works out what a text's animators do to each letter at one frame: selectors give amounts per
 * unit of text, and the amounts scale the animators' properties into one motion per code point.
 * Animators are applied in order onto the same motion, so later ones build on what earlier ones
 * left. Motions are computed when first asked for and kept. Tracking is the exception: a letter's
 * offset depends on those before it, so offsets are summed for whole lines in advance.
 */
import { mixColors } from '@/animation/values/color-mix'
import { lookUp } from '@/base/known-entries'
import type { TextAnimator, TextAnimatorProperties } from '@/document/records'
import { codePointIndex, splitLetters } from '../layout/letters'
import type { GlyphMotion } from '../records'
import {
  combineAmounts,
  type SelectorContext,
  type SelectorResult,
  segmentText,
  selectorAmounts,
} from './selectors'

/** What a text's animators do to its letters at one frame. */
export interface AnimatorEvaluator {
  /** Null for a letter that they leave alone. */
  glyphState(line: number, codePoint: number): GlyphMotion | null
  /** px along the line that the letters before it have spread. */
  trackingOffset(line: number, codePoint: number): number
}

/** How the letters of a line stand beside each other. */
export interface LetterOrder {
  /** The first code point of each, from the side where the line begins. */
  codePoints: readonly number[]
  rtl: boolean
}

/**
 * The start from which animators build: 0 where they add and 1 where they multiply. It is shared,
 * so it has to be copied before anything is changed.
 */
export const NEUTRAL_MOTION: Readonly<GlyphMotion> = {
  dx: 0,
  dy: 0,
  scale: 1,
  scaleX: 1,
  scaleY: 1,
  rotation: 0,
  skew: 0,
  skewAxis: 0,
  anchorX: 0,
  anchorY: 0,
  dz: 0,
  rotationX: 0,
  rotationY: 0,
  anchorZ: 0,
  alpha: 1,
  soften: 0,
  tracking: 0,
  blur: 0,
}

/** Null when no animator is on. */
export function evaluateTextSelector(
  lineTexts: readonly string[],
  animators: readonly TextAnimator[] | undefined,
  context: SelectorContext,
  orderOf: (line: number) => LetterOrder = (line) => readingOrder(lineTexts[line]!),
): AnimatorEvaluator | null {
  // An animator without selectors has nothing to give it an amount, so it counts as off.
  const active = animators?.filter(({ enabled, selectors }) => enabled && selectors.length > 0) ?? []
  if (active.length === 0) return null
  const segmentations = segmentText(
    lineTexts,
    active.flatMap(({ selectors }) => selectors.map(({ basedOn }) => basedOn)),
  )
  const results = active.map(({ selectors, properties }) => {
    // Each selector receives the results of those before it in this growing array, so they have to
    // be evaluated in order.
    const evaluated: SelectorResult[] = []
    for (const selector of selectors) {
      const segmentation = lookUp(segmentations, selector.basedOn)
      evaluated.push(selectorAmounts(selector, lineTexts, segmentation, context, evaluated))
    }
    return { properties, evaluated }
  })

  const stateAt = (line: number, codePoint: number): GlyphMotion | null => {
    let state: GlyphMotion | null = null
    for (const { properties, evaluated } of results) {
      const amountOf = (direction: 'amounts' | 'amountsY' | 'amountsZ') =>
        combineAmounts(evaluated, ({ unitOf }) => unitOf[line]?.[codePoint], direction)
      // If no selector gives separate amounts for Y, the one amount serves all three directions.
      const isSplit = evaluated.some(({ amountsY }) => amountsY)
      const amount = amountOf('amounts')
      const amountY = isSplit ? amountOf('amountsY') : amount
      const amountZ = isSplit ? amountOf('amountsZ') : amount
      // Letters that no animator reaches keep a null state, which spares the caller a transform.
      if (amount === 0 && amountY === 0 && amountZ === 0) continue
      state ??= { ...NEUTRAL_MOTION }
      applyProperties(state, properties, amount, amountY, amountZ)
    }
    return state
  }
  const states = lineTexts.map((): (GlyphMotion | null | undefined)[] => [])
  const glyphState = (line: number, codePoint: number) => {
    // Undefined means not yet computed, while null is a known answer. The same object is returned
    // on later calls, so callers must not change it.
    const known = states[line]?.[codePoint]
    if (known !== undefined) return known
    const state = stateAt(line, codePoint)
    if (states[line]) states[line][codePoint] = state
    return state
  }
  const spreads = active.some(({ properties }) => properties.tracking)
  // The letter order is asked for only here, so texts without tracking do not pay for it.
  const offsets = spreads
    ? lineTexts.map((text, line) =>
        trackingOffsets(text, orderOf(line), (codePoint) => glyphState(line, codePoint)?.tracking ?? 0),
      )
    : []
  return { glyphState, trackingOffset: (line, codePoint) => offsets[line]?.[codePoint] ?? 0 }
}

function readingOrder(text: string): LetterOrder {
  const codePointOf = codePointIndex(text)
  return { codePoints: splitLetters(text).map(({ index }) => codePointOf(index)), rtl: false }
}

/** By code point; the further signs of a letter go with its first. */
function trackingOffsets(
  text: string,
  { codePoints, rtl }: LetterOrder,
  trackingOf: (codePoint: number) => number,
): number[] {
  const starts = new Map<number, number>()
  let sum = 0
  for (const codePoint of codePoints) {
    // Recorded before the letter's own tracking is added, which pushes those after it. Three
    // letters with tracking 4 start at 0, 4 and 8, or at 0, -4 and -8 from right to left.
    starts.set(codePoint, sum)
    sum += rtl ? -trackingOf(codePoint) : trackingOf(codePoint)
  }
  let offset = 0
  return Array.from(text, (_, codePoint) => {
    offset = starts.get(codePoint) ?? offset
    return offset
  })
}

const RADIANS = Math.PI / 180

function applyProperties(
  state: GlyphMotion,
  properties: TextAnimatorProperties,
  amount: number,
  amountY: number,
  amountZ: number,
): void {
  const { position, scale, anchorPoint, opacity = 1 } = properties
  if (position) {
    state.dx += position[0] * amount
    state.dy += position[1] * amountY
  }
  if (scale) {
    // Percentages: a scale of 150 at amount 0.5 gives 1 + 0.5 * 0.5 = 1.25. Two such animators
    // multiply to 1.5625.
    state.scaleX *= 1 + (scale[0] / 100 - 1) * amount
    state.scaleY *= 1 + (scale[1] / 100 - 1) * amountY
  }
  if (anchorPoint) {
    state.anchorX += anchorPoint[0] * amount
    state.anchorY += anchorPoint[1] * amountY
  }
  state.rotation += (properties.rotation ?? 0) * RADIANS * amount
  state.skew += (properties.skew ?? 0) * RADIANS * amount
  state.skewAxis += (properties.skewAxis ?? 0) * RADIANS * amount
  state.dz += (properties.positionZ ?? 0) * amountZ
  state.anchorZ += (properties.anchorPointZ ?? 0) * amountZ
  state.rotationX += (properties.rotationX ?? 0) * RADIANS * amount
  state.rotationY += (properties.rotationY ?? 0) * RADIANS * amountY
  // Runs from unchanged at amount 0 to the full opacity at 1: an opacity of 0.2 at amount 0.5
  // gives 0.6.
  state.alpha *= 1 + (opacity - 1) * amount
  state.tracking += (properties.tracking ?? 0) * amount
  // A negative amount can take away earlier blur, but not below zero.
  state.blur = Math.max(0, state.blur + (properties.blur ?? 0) * amount)

  // Colours need a share from 0 to 1, so a negative amount tints as strongly as a positive one.
  const weight = Math.min(1, Math.abs(amount))
  blendColor(state, 'fill', properties.fillColor, weight * (properties.fillAlpha ?? 1))
  blendColor(state, 'stroke', properties.strokeColor, weight * (properties.strokeAlpha ?? 1))
  blendColor(state, 'front', properties.frontColor, weight)
  blendColor(state, 'bevel', properties.bevelColor, weight)
  blendColor(state, 'side', properties.sideColor, weight)
  if (properties.strokeWidth !== undefined && weight > 0) {
    // Unlike colours, widths are not blended: the last animator with any weight replaces both the
    // width and its share.
    state.strokeWidth = properties.strokeWidth
    state.strokeWidthAlpha = weight
  }
}

/** Lays a colour over what earlier animators gave; together they cover more of the letter's own. */
function blendColor(
  state: GlyphMotion,
  part: 'fill' | 'stroke' | 'front' | 'bevel' | 'side',
  color: string | undefined,
  weight: number,
): void {
  if (!color || weight <= 0) return
  const below = state[`${part}Color`]
  const covered = state[`${part}Alpha`] ?? 0
  // Over a cover of 0.5, a weight of 0.5 gives 1 - 0.5 * 0.5 = 0.75. The new colour makes up 0.5 /
  // 0.75, or two thirds, of the mix. The early return keeps alpha above zero, so the division
  // holds.
  const alpha = 1 - (1 - covered) * (1 - weight)
  state[`${part}Color`] = below ? mixColors(below, color, weight / alpha, 'srgb') : color
  state[`${part}Alpha`] = alpha
}
