import { srgbToOklab } from '@/animation/values/color-mix'
import { linearToSrgb, oklabToSrgb, type RgbaUnit, type RgbUnit, srgbToLinear } from '@/base/color'
import { parseCssColor } from '@/base/css-color'
import { mapTuple } from '@/base/map-tuple'
import { splitOutsideBrackets } from './css-text'

interface MixingSpace {
  of(color: Readonly<RgbUnit>): RgbUnit
  toSrgb(color: Readonly<RgbUnit>): RgbUnit
  /** Its third value is a hue, in full turns. */
  isPolar?: boolean
}

const FULL_TURN = 2 * Math.PI
const LIGHT: MixingSpace = {
  of: ([red, green, blue]) => [srgbToLinear(red), srgbToLinear(green), srgbToLinear(blue)],
  toSrgb: ([red, green, blue]) => [linearToSrgb(red), linearToSrgb(green), linearToSrgb(blue)],
}
const OKLAB: MixingSpace = {
  of: ([red, green, blue]) => {
    const { l, a, b } = srgbToOklab({ r: red * 255, g: green * 255, b: blue * 255 })
    return [l, a, b]
  },
  toSrgb: ([lightness, a, b]) => oklabToSrgb([lightness, a, b]),
}
/** A chroma below this has no hue of its own. */
const GREY_CHROMA = 0.002
const OKLCH: MixingSpace = {
  of: (color) => {
    const [lightness, a, b] = OKLAB.of(color)
    return [lightness, Math.hypot(a, b), Math.atan2(b, a) / FULL_TURN]
  },
  toSrgb: ([lightness, chroma, hue]) =>
    oklabToSrgb([lightness, chroma * Math.cos(hue * FULL_TURN), chroma * Math.sin(hue * FULL_TURN)]),
  isPolar: true,
}
/** The light of all screens mixes alike. */
const SPACES: Readonly<Record<string, MixingSpace>> = {
  srgb: { of: (color) => [...color], toSrgb: (color) => [...color] },
  'srgb-linear': LIGHT,
  xyz: LIGHT,
  'xyz-d50': LIGHT,
  'xyz-d65': LIGHT,
  oklab: OKLAB,
  oklch: OKLCH,
}
/** Mixes may hold others. */
const LONGEST_COLOR = 500

/** A colour of a drawing, which may be that of its text or a mix; null for anything else. */
export function readSvgColor(value: string, textColor = 'black'): RgbaUnit | null {
  const text = value.trim().toLowerCase()
  if (text === 'currentcolor') return parseCssColor(textColor)
  const [, list] = /^color-mix\((.*)\)$/s.exec(text) ?? []
  if (list === undefined) return parseCssColor(text)
  const [method = '', ...colors] = text.length > LONGEST_COLOR ? [] : splitOutsideBrackets(list, ',')
  const [, space = ''] = /^\s*in\s+([\w-]+)\s*$/.exec(method) ?? []
  if (!Object.hasOwn(SPACES, space) || colors.length !== 2) return null
  const [first, second] = colors.map((color) => readShare(color, textColor))
  return first && second ? mix(first, second, SPACES[space]!) : null
}

interface ColorShare {
  color: RgbaUnit
  share?: number
}

/** `red 30%` or `30% red`. */
function readShare(text: string, textColor: string): ColorShare | null {
  const percent = /^\s*([\d.]+)%\s|\s([\d.]+)%\s*$/.exec(text)
  const color = readSvgColor(percent ? text.replace(percent[0], '') : text, textColor)
  return color && { color, ...(percent && { share: Number(percent[1] ?? percent[2]) / 100 }) }
}

/** By the share of alpha that each brings, so that what is transparent has no colour of its own. */
function mix(first: ColorShare, second: ColorShare, { of, toSrgb, isPolar }: MixingSpace): RgbaUnit | null {
  const ofFirst = first.share ?? 1 - (second.share ?? 0.5)
  const ofSecond = second.share ?? 1 - ofFirst
  const sum = ofFirst + ofSecond
  if (!(sum > 0) || ofFirst < 0 || ofSecond < 0) return null
  const weights = [(ofFirst / sum) * first.color[3], (ofSecond / sum) * second.color[3]] as const
  const alpha = weights[0] + weights[1]
  if (alpha === 0) return [0, 0, 0, 0]
  const [a, b] = mapTuple([first, second], ({ color: [red, green, blue] }) => of([red, green, blue]))
  const mixed = mapTuple(a, (value, at) => (value * weights[0] + b[at]! * weights[1]) / alpha)
  if (isPolar) mixed[2] = mixHues(a, b, ofSecond / sum)
  return [...toSrgb(mixed), alpha * Math.min(1, sum)]
}

/** The shorter way round; a grey takes the hue of the other colour. */
function mixHues([, chromaA, hueA]: RgbUnit, [, chromaB, hueB]: RgbUnit, amount: number): number {
  const from = chromaA < GREY_CHROMA ? hueB : hueA
  const turn = (chromaB < GREY_CHROMA ? from : hueB) - from
  return from + (turn - Math.round(turn)) * amount
}
