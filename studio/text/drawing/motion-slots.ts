/*
 * Decides which motion slot governs a text at a frame and turns that slot into a motion for each
 * unit. The result of resolveTextMotionSlot goes into unitMotionsAt, together with a unit count
 * that must come from the same division of the lines, or the ranks would not fit. Frames count
 * from the start of the clip throughout. A slot whose preset has no unit motion is treated as
 * absent.
 */
import { textMotionPresetDefinition } from '@/animation/presets/catalogue'
import { placeMotionSlot } from '@/animation/presets/slot-timing'
import { textUnits, unitRanks } from '@/animation/presets/text-units'
import { evaluateEasing } from '@/animation/values/easing'
import { clampUnit } from '@/base/clamp'
import type { TextItem, TextMotionSlot } from '@/document/records'
import { hasUnitMotion, type UnitMotion, unitMotionAt } from './motion-presets'

type SlotName = 'in' | 'loop' | 'out'
type TextMotion = NonNullable<TextItem['textMotion']>

export interface ActiveTextMotion {
  slot: SlotName
  effect: TextMotionSlot
  /** Null for a loop. */
  window: TextMotionWindow | null
  /** Of the clip. */
  startFrame: number
}

interface TextMotionWindow {
  /** Frames from the first unit's start to the last one's end. */
  totalWindow: number
  /** Shrinks the units' timing where the clip is too short for it. */
  pace: number
}

export interface TextUnitAssignment {
  /** By line and code point; null belongs to no unit. */
  lineUnitIndices: readonly (readonly (number | null)[])[]
  unitCount: number
}

/** Which slot moves the text at a frame of the clip: the exit, the entrance, else the loop between them. */
export function resolveTextMotionSlot(
  textMotion: TextMotion | undefined,
  relativeFrame: number,
  durationInFrames: number,
  lineTexts: readonly string[],
  ageAtStart = 0,
): ActiveTextMotion | null {
  if (!textMotion || durationInFrames <= 0) return null
  const placeSlot = (slot: 'in' | 'out') => {
    const effect = textMotion[slot]
    if (!effect || !hasUnitMotion(effect.presetId)) return null
    const natural = naturalWindow(effect, lineTexts)
    const { start: startFrame, length } = placeMotionSlot(slot, effect, natural, durationInFrames)
    // A natural window of 40 frames that gets only 20 has a pace of 0.5, which later shortens
    // durations and staggers alike.
    return { slot, effect, window: { totalWindow: length, pace: length / natural }, startFrame }
  }
  // Asked first, so the exit wins where a short clip makes it overlap the entrance.
  const exit = placeSlot('out')
  if (exit && relativeFrame >= exit.startFrame) return exit
  const entrance = placeSlot('in')
  const entranceEnd = entrance ? entrance.startFrame + entrance.window.totalWindow : 0
  if (entrance && relativeFrame < entranceEnd) return entrance
  const { loop } = textMotion
  if (!loop || !hasUnitMotion(loop.presetId)) return null
  // After an entrance the loop starts from its first turn and its own offset is not used. Without
  // one, the age moves the start back: offset 0 and age 30 give -30, so at frame 0 the loop has
  // already run for 30 frames.
  const startFrame = entrance ? entranceEnd : (loop.offsetFrames ?? 0) - ageAtStart
  return { slot: 'loop', effect: loop, window: null, startFrame }
}

/** False only where no slot can move the text, told without its layout. */
export function isTextMotionActiveAt(
  textMotion: TextMotion | undefined,
  relativeFrame: number,
  durationInFrames: number,
): boolean {
  if (!textMotion || durationInFrames <= 0) return false
  // A stagger grows with the number of units, which is unknown here, so its span counts as endless
  // and the slot as active at any frame.
  const spanOf = ({ offsetFrames = 0, staggerFrames, durationFrames }: TextMotionSlot) =>
    staggerFrames > 0 ? Number.POSITIVE_INFINITY : Math.max(0, offsetFrames) + durationFrames
  const { in: entrance, out: exit, loop } = textMotion
  return (
    loop !== undefined ||
    (entrance !== undefined && relativeFrame < spanOf(entrance) - (entrance.beforeFrames ?? 0)) ||
    (exit !== undefined && relativeFrame >= durationInFrames + (exit.behindFrames ?? 0) - spanOf(exit))
  )
}

/**
 * The delay of the last rank plus the duration of one unit: 10 frames, ranks 0 to 4 and a stagger
 * of 3 make 10 + 4 * 3 = 22. The leading 0 keeps a text without units from giving minus infinity.
 */
function naturalWindow(effect: TextMotionSlot, lineTexts: readonly string[]): number {
  const { unitCount } = assignTextAnimationUnits(lineTexts, unitOfSlot(effect))
  return effect.durationFrames + Math.max(0, ...ranksOf(effect, unitCount)) * effect.staggerFrames
}

export function unitOfSlot(effect: TextMotionSlot): NonNullable<TextMotionSlot['unit']> {
  return effect.unit ?? textMotionPresetDefinition(effect.presetId).unit
}

const UNIT_BASIS = { character: 'characters-excluding-spaces', word: 'words', line: 'lines' } as const

export function assignTextAnimationUnits(
  lineTexts: readonly string[],
  unit: NonNullable<TextMotionSlot['unit']>,
): TextUnitAssignment {
  if (unit !== 'whole-clip') {
    const { unitOf, unitCount } = textUnits([...lineTexts], UNIT_BASIS[unit])
    return { lineUnitIndices: unitOf, unitCount }
  }
  // Spreading goes by code point, so a surrogate pair takes one index. Blank letters get null and
  // stay out of the motion.
  const lineUnitIndices = lineTexts.map((line) => [...line].map((letter) => (letter.trim() ? 0 : null)))
  return { lineUnitIndices, unitCount: 1 }
}

/** What the active slot does to each unit at a frame of the clip. */
export function unitMotionsAt(
  { slot, effect, window, startFrame }: ActiveTextMotion,
  relativeFrame: number,
  unitCount: number,
): (unit: number, fontSize: number) => UnitMotion {
  // Ranked once for all units; the returned function only looks its unit up.
  const ranks = ranksOf(effect, unitCount)
  const pace = window?.pace ?? 1
  // The floor keeps a duration of 0 from dividing by zero below.
  const duration = Math.max(0.0001, effect.durationFrames * pace)
  return (unit, fontSize) => {
    // Rank 3 with a stagger of 4 and a pace of 0.5 starts 6 frames after the slot.
    const elapsed = relativeFrame - startFrame - (ranks[unit] ?? 0) * effect.staggerFrames * pace
    const eased = easeSlot(clampUnit(elapsed / duration), effect.easing)
    // Presence stays between the ends of the easing, while the cycle is left unclamped so that a
    // loop goes on: 50 frames into a duration of 20 are 2.5 turns.
    return unitMotionAt(effect.presetId, {
      presence: slot === 'out' ? 1 - eased : eased,
      hasBegun: elapsed >= 0,
      cycle: elapsed / duration,
      fontSize,
      intensity: effect.intensity,
    })
  }
}

function ranksOf({ order, seed }: TextMotionSlot, unitCount: number): readonly number[] {
  return unitRanks(order, unitCount, seed)
}

function easeSlot(progress: number, easing: string): number {
  switch (easing) {
    case 'ease-in':
    case 'ease-out':
    case 'ease-in-out':
      return evaluateEasing(progress, easing)
    case 'overshoot':
      return evaluateEasing(progress, 'ease-out-back')
    // Any other name runs linearly.
    default:
      return progress
  }
}
