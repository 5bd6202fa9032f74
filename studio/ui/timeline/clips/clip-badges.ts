import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { formatDecimals } from '@/ui/kit/number-text'

/** Nearer to 1 the speed is as good as normal. */
const SPEED_TOLERANCE = 0.005

export function hasAnyKeyframes(keyframes: ItemKeyframes | undefined): boolean {
  if (!keyframes) return false
  const { properties, vectorProperties = [], discreteProperties = [] } = keyframes
  return [...properties, ...vectorProperties, ...discreteProperties].some((lane) => lane.keyframes.length > 0)
}

/** The speed as its badge writes it; null at normal speed. */
export function speedText({ speed = 1 }: Pick<TimelineItem, 'speed'>): string | null {
  return Math.abs(speed - 1) > SPEED_TOLERANCE ? `${formatDecimals(speed, 2)}×` : null
}
