/*
 * Reads colours written as hex, `rgb(…)` or `oklch(…)` and blends two of them into one hex text.
 * `readColor` brings the notations to one tuple of unit channels, while the exported parsers and
 * `srgbToOklab` work on a scale to 255, so values are multiplied or divided by 255 where the two
 * meet. `mixColors` blends the tuples directly for `srgb`; otherwise it goes through lightness,
 * chroma and hue and back. Unreadable text travels as null until `normalizeColor` or `mixColors`
 * picks a text to return instead.
 */
import { clampUnit } from '@/base/clamp'
import { formatHexColor, oklabToSrgb, parseHexColor, type RgbaUnit, srgbToLinear } from '@/base/color'

/** Channels on a scale to 255. */
export interface RgbColor {
  r: number
  g: number
  b: number
  a: number
  hasAlpha: boolean
}

export type ColorSpace = 'oklch' | 'srgb'

/** A chroma below this has no hue of its own. */
const GREY_CHROMA = 0.002
/** What 100 % stands for in `oklch(…)`. */
const FULL_CHROMA = 0.4

/** `rgb(…)` and `rgba(…)`; null for anything else. */
export function parseRgbColor(text: string): RgbColor | null {
  const parts = componentsOf(text, /^rgba?\((.*)\)$/i)
  if (!parts) return null
  const channel = (at: number) => numberOf(parts[at]!, 255)
  return rgbColor(channel(0), channel(1), channel(2), parts[3])
}

/** `oklch(…)`; null for anything else. */
export function parseOklchColor(text: string): RgbColor | null {
  const parts = componentsOf(text, /^oklch\((.*)\)$/i)
  if (!parts) return null
  const lightness = numberOf(parts[0]!, 1)
  const chroma = numberOf(parts[1]!, FULL_CHROMA)
  // Another unit, such as `turn`, becomes NaN here and makes `rgbColor` return null.
  const hue = (Number(parts[2]!.replace(/deg$/i, '')) * Math.PI) / 180
  const [r, g, b] = oklabToSrgb([lightness, chroma * Math.cos(hue), chroma * Math.sin(hue)])
  return rgbColor(r * 255, g * 255, b * 255, parts[3])
}

/** Channels on a scale to 255. */
export function srgbToOklab({ r, g, b }: Pick<RgbColor, 'r' | 'g' | 'b'>): {
  l: number
  a: number
  b: number
} {
  const red = srgbToLinear(r / 255)
  const green = srgbToLinear(g / 255)
  const blue = srgbToLinear(b / 255)
  const long = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue)
  const medium = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue)
  const short = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue)
  return {
    l: 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short,
    a: 1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short,
    b: 0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short,
  }
}

/** `#rrggbb` or `#rrggbbaa`; a text that is no colour stays as it is. */
export function normalizeColor(text: string): string {
  const color = readColor(text)
  return color ? formatHexColor(color) : text
}

/** The hue takes the shorter way; a grey takes that of the other colour. */
export function mixColors(from: string, to: string, amount: number, space: ColorSpace): string {
  const start = readColor(from)
  const end = readColor(to)
  // Without two readable colours there is nothing to blend, so the value holds `from` and jumps to
  // `to` at amount 1.
  if (!start || !end) return normalizeColor(amount < 1 ? from : to)
  const mix = (a: number, b: number) => a + (b - a) * amount
  const alpha = mix(start[3], end[3])
  if (space === 'srgb') {
    return formatHexColor([mix(start[0], end[0]), mix(start[1], end[1]), mix(start[2], end[2]), alpha])
  }
  const a = polarOf(start)
  const b = polarOf(end)
  // Near zero chroma the angle from `atan2` is noise. With two greys both hues end up as that of
  // `b`, so the turn is 0.
  const startHue = a.chroma < GREY_CHROMA ? b.hue : a.hue
  const endHue = b.chroma < GREY_CHROMA ? startHue : b.hue
  const turn = endHue - startHue
  // From 350° to 10° the turn is -340°; rounding finds -1 full turn, and taking it away leaves
  // +20°.
  const hue = startHue + (turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI))) * amount
  // An amount beyond 0 to 1 can push chroma below zero, which would flip the hue to the opposite
  // side.
  const chroma = Math.max(0, mix(a.chroma, b.chroma))
  const lightness = mix(a.lightness, b.lightness)
  const rgb = oklabToSrgb([lightness, chroma * Math.cos(hue), chroma * Math.sin(hue)])
  return formatHexColor([...rgb, alpha])
}

function readColor(text: string): RgbaUnit | null {
  const hex = parseHexColor(text) ?? shortHex(text)
  if (hex) return hex
  const color = parseRgbColor(text) ?? parseOklchColor(text)
  return color && [color.r / 255, color.g / 255, color.b / 255, color.a / 255]
}

function shortHex(text: string): RgbaUnit | null {
  if (!/^#[0-9a-f]{3,4}$/i.test(text)) return null
  // `#` is outside the character class, so `#abc` becomes `#aabbcc`.
  return parseHexColor(text.replaceAll(/[0-9a-f]/gi, '$&$&'))
}

function polarOf([r, g, b]: RgbaUnit) {
  const lab = srgbToOklab({ r: r * 255, g: g * 255, b: b * 255 })
  return { lightness: lab.l, chroma: Math.hypot(lab.a, lab.b), hue: Math.atan2(lab.b, lab.a) }
}

function componentsOf(text: string, form: RegExp): string[] | null {
  const inside = form.exec(text.trim())?.[1]
  const parts = inside?.split(/[\s,/]+/).filter(Boolean) ?? []
  // Three or four parts are required, which is what lets the callers index 0 to 2 without a check.
  return parts.length === 3 || parts.length === 4 ? parts : null
}

function rgbColor(r: number, g: number, b: number, alphaText: string | undefined): RgbColor | null {
  const alpha = alphaText === undefined ? 1 : numberOf(alphaText, 1)
  if (![r, g, b, alpha].every(Number.isFinite)) return null
  return { r, g, b, a: clampUnit(alpha) * 255, hasAlpha: alphaText !== undefined }
}

function numberOf(text: string, full: number): number {
  return text.endsWith('%') ? (Number(text.slice(0, -1)) / 100) * full : Number(text)
}
