import type { TextItem, TextMotionSlot } from '@/document/records'
import { textMotionLooks } from './text-motion-looks'
import { textLines, textUnits, unitRanks } from './text-units'

const BASIS_OF_UNIT = { character: 'characters-excluding-spaces', word: 'words', line: 'lines' } as const

/** Frames from the start of the first unit to the end of the last; 0 for a look that is not known. */
export function slotTiming(effect: TextMotionSlot, item: TextItem): { length: number; unitCount: number } {
  const look = textMotionLooks.get(effect.presetId)
  if (!look) return { length: 0, unitCount: 0 }
  const unit = effect.unit ?? look.unit
  const unitCount = unit === 'whole-clip' ? 1 : textUnits(textLines(item.text), BASIS_OF_UNIT[unit]).unitCount
  const lastRank = unitRanks(effect.order, unitCount, effect.seed).reduce((a, b) => Math.max(a, b), 0)
  const natural = effect.durationFrames + lastRank * effect.staggerFrames
  return { length: Math.min(natural, item.durationInFrames), unitCount }
}
