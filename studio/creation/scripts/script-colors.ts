/*
 * Reads colour texts into lower-case hex, as a plain function and as a zod transform that turns a
 * failure into an issue.
 */
import { z } from 'zod'

const HEX = /^#[0-9a-fA-F]{6}([0-9a-fA-F]{2})?$/
const RGBA = /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)(?:[\s,/]+([\d.]+)(%)?)?\s*\)$/i

/** The colour as the project stores it; null for a text that is none. */
export function hexOfColor(text: string): string | null {
  if (HEX.test(text)) return text.toLowerCase()
  const [, red, green, blue, alpha, percent] = RGBA.exec(text) ?? []
  if (red === undefined) return null
  // `rgba(255, 0, 0, 50%)` gives 0.5, then 127.5 of 255, rounded to 128: `#ff000080`.
  const opacity = alpha === undefined ? 1 : Number(alpha) / (percent ? 100 : 1)
  const parts = [Number(red), Number(green), Number(blue), opacity * 255]
  // Put as a negation so that NaN, from a text such as `1.2.3`, is refused too.
  if (parts.some((part) => !(part >= 0 && part <= 255))) return null
  const hex = parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')
  return `#${hex.endsWith('ff') && hex.length === 8 ? hex.slice(0, 6) : hex}`
}

/** `#rrggbb`, `#rrggbbaa` or `rgba()`, read as hex. */
export const scriptColor = z.string().transform((text, context) => {
  const hex = hexOfColor(text)
  if (hex) return hex
  context.addIssue({
    code: 'custom',
    message: `“${text.slice(0, 40)}” is no colour: use #rrggbb, #rrggbbaa or rgba().`,
  })
  // Only satisfies the type; the issue added above is what fails the parse.
  return z.NEVER
})
