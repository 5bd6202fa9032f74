import type { TextItem, TextMotionSlot } from '@/document/records'
import { textMotionLooks } from './text-motion-looks'
import { textLines, textUnits, unitRanks } from './text-units'

const BASIS_OF_UNIT = { character: 'characters-excluding-spaces', word: 'words', line: 'lines' } as const

/** Where a look of that natural length plays, in frames of the clip: within the whole text of which it is a piece. */
export function placeMotionSlot(
  slot: 'in' | 'out',
  { offsetFrames = 0, beforeFrames = 0, behindFrames = 0 }: TextMotionSlot,
  naturalLength: number,
  durationInFrames: number,
): { start: number; length: number; offset: number } {
  const whole = beforeFrames + durationInFrames + behindFrames
  const length = Math.min(naturalLength, whole)
  const offset = Math.min(Math.max(0, offsetFrames), whole - length)
  const start = slot === 'in' ? offset : whole - offset - length
  return { start: start - beforeFrames, length, offset }
}

/** Frames from the start of the first unit to the end of the last; 0 for a look that is not known. */
export function slotTiming(effect: TextMotionSlot, item: TextItem): { length: number; unitCount: number } {
  const look = textMotionLooks.get(effect.presetId)
  if (!look) return { length: 0, unitCount: 0 }
  const unit = effect.unit ?? look.unit
  const unitCount = unit === 'whole-clip' ? 1 : textUnits(textLines(item.text), BASIS_OF_UNIT[unit]).unitCount
  const lastRank = unitRanks(effect.order, unitCount, effect.seed).reduce((a, b) => Math.max(a, b), 0)
  return { length: effect.durationFrames + lastRank * effect.staggerFrames, unitCount }
}
