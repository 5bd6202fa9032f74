import { interfaceLanguage } from '@/base/translate'

const formats = new Map<string, Intl.NumberFormat>()

/** The number as people of the interface language read it, without the noise of binary fractions. */
export function formatNumber(value: number, step: number): string {
  return formatOf(0, decimalsFor(step)).format(roundForStep(value, step)).replace('-', '−')
}

/** Always with as many decimals, so that a running number keeps its width. */
export function formatDecimals(value: number, decimals: number): string {
  return formatOf(decimals, decimals).format(value)
}

/** Keeps two decimals, and one more than the step has, so that a tenth of a step still counts. */
export function roundForStep(value: number, step: number): number {
  return Number(value.toFixed(decimalsFor(step))) || 0
}

export function frameRateText(fps: number): string {
  return `${formatNumber(fps, 0.01)} fps`
}

/**
 * Reads what a person types: digits and signs of their own script, a comma or a point for the decimals, the unit
 * behind it.
 */
export function parseNumber(text: string, unit = ''): number | null {
  const plain = text.normalize('NFKC').trim()
  const written = (unit && plain.endsWith(unit) ? plain.slice(0, -unit.length) : plain)
    .trim()
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    // A Japanese keyboard types its own marks where minus, point and comma lie.
    .replace(/^[−ー]/, '-')
    .replace(/[。٫]/g, '.')
    .replace(/[、٬]/g, ',')
    .replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, '')
  const digits = withoutGroups(written).replace(',', '.')
  const value = Number(digits)
  return digits !== '' && Number.isFinite(value) ? value : null
}

/** "1.100" is a thousand and more in German, in English "1,100". With both marks the last one begins the decimals. */
function withoutGroups(text: string): string {
  const mark = text.includes('.') && text.includes(',') ? text.charAt(text.search(/[.,]/)) : groupMark()
  const isGrouped = new RegExp(`^-?[1-9]\\d{0,2}(\\${mark}\\d{3})+(?!\\d)`).test(text)
  return isGrouped ? text.replaceAll(mark, '') : text
}

function groupMark(): string {
  return formatOf(1, 1).format(0.5).includes(',') ? '.' : ','
}

export function withUnit(text: string, unit: string | undefined): string {
  if (!unit) return text
  return unit === '°' ? text + unit : `${text}\u00a0${unit}`
}

function formatOf(minimumFractionDigits: number, maximumFractionDigits: number): Intl.NumberFormat {
  const language = interfaceLanguage()
  const key = `${language} ${minimumFractionDigits} ${maximumFractionDigits}`
  let format = formats.get(key)
  if (!format) {
    // A field that groups its digits could not read them back.
    format = new Intl.NumberFormat(language, {
      minimumFractionDigits,
      maximumFractionDigits,
      useGrouping: false,
    })
    formats.set(key, format)
  }
  return format
}

function decimalsFor(step: number): number {
  return Math.max(2, decimalsOf(step) + 1)
}

function decimalsOf(step: number): number {
  const [digits = '', exponent = '0'] = String(step).split('e')
  return Math.max(0, (digits.split('.')[1]?.length ?? 0) - Number(exponent))
}
