/*
 * Turns a byte count into a short text in the interface language.
 */
import { interfaceLanguage } from '@/base/translate'

const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte'] as const

export function fileSizeText(bytes: number): string {
  // 2,500,000 bytes give step 2 and so 2.5 megabytes; zero counts as 1 to keep the logarithm
  // finite.
  const step = Math.min(UNITS.length - 1, Math.floor(Math.log10(Math.max(1, bytes)) / 3))
  const value = bytes / 1000 ** step
  const format = new Intl.NumberFormat(interfaceLanguage(), {
    style: 'unit',
    unit: UNITS[step],
    maximumFractionDigits: value < 10 && step > 0 ? 1 : 0,
  })
  return format.format(value)
}
