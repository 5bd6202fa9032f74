/*
 * Writes numbers for counters in several regional styles and reads a counter back from plain text.
 * Writing goes through one formatter, which limits, rounds, groups and only then swaps in the
 * style's own digits. The variants and the character list use the same styles, so that they agree
 * with what is written.
 */
import type { TextCounter } from '@/document/records'

interface NumberStyle {
  group: string
  decimal: string
  /** The first group from the right, then all others. */
  groupSizes: readonly [number, number]
  /** Its own digit for 0; the others follow. */
  zero?: number
}

/**
 * Far below 1e21, where toFixed changes to exponents that the split into whole and fraction could
 * not handle.
 */
const LARGEST_VALUE = 1e15
const MAX_DECIMALS = 6
const MAX_AFFIX_LENGTH = 40
const NARROW_SPACE = '\u202F'

const STYLES: Record<'en' | NonNullable<TextCounter['numberStyle']>, NumberStyle> = {
  en: { group: ',', decimal: '.', groupSizes: [3, 3] },
  de: { group: '.', decimal: ',', groupSizes: [3, 3] },
  fr: { group: NARROW_SPACE, decimal: ',', groupSizes: [3, 3] },
  ch: { group: '’', decimal: '.', groupSizes: [3, 3] },
  in: { group: ',', decimal: '.', groupSizes: [3, 2] },
  ar: { group: '٬', decimal: '٫', groupSizes: [3, 3], zero: 0x0660 },
  fa: { group: '٬', decimal: '٫', groupSizes: [3, 3], zero: 0x06f0 },
}

/** Prefix, number and suffix. */
export function counterText(counter: TextCounter, value = counter.value): string {
  return `${counter.prefix ?? ''}${formatCounterNumber(value ?? 0, counter)}${counter.suffix ?? ''}`
}

/** The same with every digit as each of the ten, the widest among them. */
export function counterTextVariants(counter: TextCounter, value = counter.value): string[] {
  const text = counterText(counter, value)
  const digits = digitsOf(counter)
  // Digits in the prefix or suffix are replaced too if they belong to the same set.
  return digits.map((digit) => [...text].map((letter) => (digits.includes(letter) ? digit : letter)).join(''))
}

/** Every character that the counter can show. */
export function counterCharacters(counter: TextCounter): string {
  const { group, decimal } = STYLES[counter.numberStyle ?? 'en']
  const separators = `${counter.grouping === false ? '' : group}${counter.decimals ? decimal : ''}`
  // The minus is included whatever the present value, as the counter may show others.
  const all = `${counter.prefix ?? ''}-${digitsOf(counter).join('')}${separators}${counter.suffix ?? ''}`
  return [...new Set(all)].join('')
}

function formatCounterNumber(value: number, counter: TextCounter): string {
  const { group, decimal, groupSizes, zero } = STYLES[counter.numberStyle ?? 'en']
  const clamped = Math.min(LARGEST_VALUE, Math.max(-LARGEST_VALUE, Number.isFinite(value) ? value : 0))
  const written = Math.abs(clamped).toFixed(counter.decimals ?? 0)
  const [whole = '0', fraction] = written.split('.')
  // In the style "in", 1234567.891 with two decimals is written as 1234567.89 and grouped to
  // 12,34,567.
  const grouped = counter.grouping === false ? whole : groupDigits(whole, group, groupSizes)
  const number = fraction ? grouped + decimal + fraction : grouped
  const own =
    zero === undefined
      ? number
      : number.replaceAll(/\d/g, (digit) => String.fromCharCode(zero + Number(digit)))
  // Judged after rounding, so -0.004 with two decimals gives 0.00 without a minus.
  return clamped < 0 && /[1-9]/.test(written) ? `-${own}` : own
}

/** A counter that shows the first number of these words; an empty one without a number. */
export function counterFromText(text: string): TextCounter {
  // A point counts only with digits behind it, so in "12." it falls to the suffix.
  const match = /(-?)(\d[\d,]*)(?:\.(\d+))?/.exec(text)
  if (!match) return {}
  const [all, minus, wholeWithComma = '', fraction = ''] = match
  // A comma that ends the number belongs to the sentence.
  const whole = fraction ? wholeWithComma : wholeWithComma.replace(/,+$/, '')
  // In "We sold 12, then more" the match is "12," with length 3. Dropping the comma leaves 2, and
  // the suffix starts with it.
  const length = all.length - (wholeWithComma.length - whole.length)
  const value = Number(`${minus}${whole.replaceAll(',', '')}${fraction && `.${fraction}`}`)
  // Only the shown decimals are capped; the value keeps its full fraction.
  const decimals = Math.min(MAX_DECIMALS, fraction.length)
  const prefix = text.slice(0, match.index)
  const suffix = text.slice(match.index + length)
  // An affix that is too long is dropped whole, not shortened.
  const isAffix = (words: string) => words.length > 0 && words.length <= MAX_AFFIX_LENGTH
  return {
    ...(value !== 0 && { value }),
    ...(decimals > 0 && { decimals }),
    ...(!whole.includes(',') && whole.length > 3 && { grouping: false as const }),
    ...(isAffix(prefix) && { prefix }),
    ...(isAffix(suffix) && { suffix }),
  }
}

function groupDigits(digits: string, separator: string, [first, others]: readonly [number, number]): string {
  const groups = [digits.slice(-first)]
  // With sizes 3 and 2, 1234567 gives 567, then 34, then 12. Math.max keeps a short first group
  // from slicing with a negative start.
  for (let end = digits.length - first; end > 0; end -= others) {
    groups.unshift(digits.slice(Math.max(0, end - others), end))
  }
  return groups.join(separator)
}

function digitsOf({ numberStyle = undefined }: TextCounter): string[] {
  const { zero = 0x30 } = STYLES[numberStyle ?? 'en']
  // Relies on the ten digits of a style having consecutive character codes.
  return Array.from({ length: 10 }, (_, digit) => String.fromCharCode(zero + digit))
}
