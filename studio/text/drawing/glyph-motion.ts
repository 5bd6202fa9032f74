import type { TextItem } from '@/document/records'
import type { GlyphMotion, TextFrameInfo } from '../records'
import { type AnimatorEvaluator, evaluateTextSelector, type LetterOrder, NEUTRAL_MOTION } from './animators'
import type { UnitMotion } from './motion-presets'
import {
  type ActiveTextMotion,
  assignTextAnimationUnits,
  resolveTextMotionSlot,
  type TextUnitAssignment,
  unitMotionsAt,
  unitOfSlot,
} from './motion-slots'

/** The direction of the line: columns run down. */
export type LineAxis = 'x' | 'y'

/** How every letter of a text moves at one frame. */
export interface TextMotionState {
  active: ActiveTextMotion | null
  animatorEvaluator: AnimatorEvaluator | null
  /** Null for a letter at rest. `distance` is the way from the middle of its unit, px along the line. */
  motionOf(
    line: number,
    codePoint: number,
    unit: number | null,
    fontSize: number,
    axis?: LineAxis,
    distance?: number,
  ): GlyphMotion | null
  /** The unit of each code point of a line; nothing without an active slot. */
  lineUnits(line: number): readonly (number | null)[] | undefined
}

export function createTextMotionState(
  item: TextItem,
  lineTexts: readonly string[],
  { relativeFrame, fps, durationInFrames, startFrame = 0 }: TextFrameInfo,
  orderOf?: (line: number) => LetterOrder,
): TextMotionState {
  const { originId, ageAtStart } = item
  const active = resolveTextMotionSlot(
    item.textMotion,
    relativeFrame,
    durationInFrames,
    lineTexts,
    ageAtStart,
  )
  const units: TextUnitAssignment | null =
    active && assignTextAnimationUnits(lineTexts, unitOfSlot(active.effect))
  const unitMotion = active && units && unitMotionsAt(active, relativeFrame, units.unitCount)
  const context = {
    itemId: item.id,
    originId,
    globalFrame: item.from + relativeFrame + startFrame,
    relativeFrame,
    ageAtStart,
    fps,
    durationInFrames,
  }
  const animatorEvaluator = evaluateTextSelector(lineTexts, item.textAnimators, context, orderOf)
  return {
    active,
    animatorEvaluator,
    motionOf(line, codePoint, unit, fontSize, axis = 'x', distance = 0) {
      const preset =
        unitMotion && unit !== null ? carryLetter(unitMotion(unit, fontSize), distance, axis) : null
      return combineGlyphMotion(
        preset,
        animatorEvaluator?.glyphState(line, codePoint) ?? null,
        animatorEvaluator?.trackingOffset(line, codePoint),
        axis,
      )
    },
    lineUnits: (line) => units?.lineUnitIndices[line],
  }
}

/** The preset's motion of the letter's unit joined with what the animators do to the letter. */
export function combineGlyphMotion(
  preset: UnitMotion | null,
  animated: GlyphMotion | null,
  trackingOffset = 0,
  axis: LineAxis = 'x',
): GlyphMotion | null {
  if (!preset && !animated && trackingOffset === 0) return null
  const own = animated ?? NEUTRAL_MOTION
  return {
    ...own,
    dx: (preset?.dx ?? 0) + own.dx + (axis === 'x' ? trackingOffset : 0),
    dy: (preset?.dy ?? 0) + own.dy + (axis === 'y' ? trackingOffset : 0),
    scale: preset?.scale ?? 1,
    rotation: (preset?.rotation ?? 0) + own.rotation,
    alpha: (preset?.alpha ?? 1) * own.alpha,
    soften: (preset?.soften ?? 0) + own.soften,
  }
}

/** A unit scales and turns about its middle as one piece, so a letter beside it also moves. */
function carryLetter(motion: UnitMotion, distance: number, axis: LineAxis): UnitMotion {
  const { scale, rotation } = motion
  if (distance === 0 || (scale === 1 && rotation === 0)) return motion
  const along = distance * (scale * Math.cos(rotation) - 1)
  const across = distance * scale * Math.sin(rotation)
  return axis === 'x'
    ? { ...motion, dx: motion.dx + along, dy: motion.dy + across }
    : { ...motion, dx: motion.dx - across, dy: motion.dy + along }
}
