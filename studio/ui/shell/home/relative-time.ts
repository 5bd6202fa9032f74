/*
 * Turns a timestamp into a translated phrase, using the largest unit that fits and rounding down:
 * 20 days are 20 / 7, so 2 weeks.
 */
import { type TextIn, translate } from '@/base/translate'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

/** How long ago, in the person's language; a month has 30 days, a year 365. */
export function formatRelativeTime(timestamp: number): string {
  // A timestamp in the future gives a negative age, which falls under "just now".
  const age = Date.now() - timestamp
  const days = Math.floor(age / DAY_MS)
  if (age < MINUTE_MS) return translate('projects.relativeTime.justNow')
  if (age < HOUR_MS) return ago('minutesAgo', age / MINUTE_MS)
  if (age < DAY_MS) return ago('hoursAgo', age / HOUR_MS)
  if (days < 7) return ago('daysAgo', days)
  if (days < 30) return ago('weeksAgo', days / 7)
  // Reached from 30 days on, so the count is at least 1; 364 days give 12 months.
  if (days < 365) return ago('monthsAgo', days / 30)
  return ago('yearsAgo', days / 365)
}

function ago(unit: TextIn<'projects.relativeTime'>, count: number): string {
  return translate(`projects.relativeTime.${unit}`, { count: Math.floor(count) })
}
