/*
 * Turns the text of a CSS colour into sRGB channels and alpha from 0 to 1. Hex codes and names are
 * looked up or parsed directly; for a function, the text is split into parts, each part becomes a
 * number on the scale of its notation, and the notation's `toSrgb` converts the three. Several
 * spaces go through XYZ under D50, so that they share one last step. A part that can't be read
 * becomes NaN, travels through the arithmetic and makes the whole result null at the end.
 */
import { wrap } from './clamp'
import {
  d50OfLab,
  d50ToSrgb,
  displayP3ToSrgb,
  hexToRgbUnit,
  linearToSrgb,
  oklabToSrgb,
  parseHexColor,
  type RgbaUnit,
  type RgbUnit,
} from './color'
import { mapTuple } from './map-tuple'

/**
 * Names and six-digit codes take turns, parted by single spaces. They are read in pairs, so a
 * missing word would shift all that follow.
 */
const NAMES =
  'aliceblue f0f8ff antiquewhite faebd7 aqua 00ffff aquamarine 7fffd4 azure f0ffff beige f5f5dc bisque ffe4c4 black 000000 blanchedalmond ffebcd blue 0000ff blueviolet 8a2be2 brown a52a2a burlywood deb887 cadetblue 5f9ea0 chartreuse 7fff00 chocolate d2691e coral ff7f50 cornflowerblue 6495ed cornsilk fff8dc crimson dc143c cyan 00ffff darkblue 00008b darkcyan 008b8b darkgoldenrod b8860b darkgray a9a9a9 darkgreen 006400 darkgrey a9a9a9 darkkhaki bdb76b darkmagenta 8b008b darkolivegreen 556b2f darkorange ff8c00 darkorchid 9932cc darkred 8b0000 darksalmon e9967a darkseagreen 8fbc8f darkslateblue 483d8b darkslategray 2f4f4f darkslategrey 2f4f4f darkturquoise 00ced1 darkviolet 9400d3 deeppink ff1493 deepskyblue 00bfff dimgray 696969 dimgrey 696969 dodgerblue 1e90ff firebrick b22222 floralwhite fffaf0 forestgreen 228b22 fuchsia ff00ff gainsboro dcdcdc ghostwhite f8f8ff gold ffd700 goldenrod daa520 gray 808080 green 008000 greenyellow adff2f grey 808080 honeydew f0fff0 hotpink ff69b4 indianred cd5c5c indigo 4b0082 ivory fffff0 khaki f0e68c lavender e6e6fa lavenderblush fff0f5 lawngreen 7cfc00 lemonchiffon fffacd lightblue add8e6 lightcoral f08080 lightcyan e0ffff lightgoldenrodyellow fafad2 lightgray d3d3d3 lightgreen 90ee90 lightgrey d3d3d3 lightpink ffb6c1 lightsalmon ffa07a lightseagreen 20b2aa lightskyblue 87cefa lightslategray 778899 lightslategrey 778899 lightsteelblue b0c4de lightyellow ffffe0 lime 00ff00 limegreen 32cd32 linen faf0e6 magenta ff00ff maroon 800000 mediumaquamarine 66cdaa mediumblue 0000cd mediumorchid ba55d3 mediumpurple 9370db mediumseagreen 3cb371 mediumslateblue 7b68ee mediumspringgreen 00fa9a mediumturquoise 48d1cc mediumvioletred c71585 midnightblue 191970 mintcream f5fffa mistyrose ffe4e1 moccasin ffe4b5 navajowhite ffdead navy 000080 oldlace fdf5e6 olive 808000 olivedrab 6b8e23 orange ffa500 orangered ff4500 orchid da70d6 palegoldenrod eee8aa palegreen 98fb98 paleturquoise afeeee palevioletred db7093 papayawhip ffefd5 peachpuff ffdab9 peru cd853f pink ffc0cb plum dda0dd powderblue b0e0e6 purple 800080 rebeccapurple 663399 red ff0000 rosybrown bc8f8f royalblue 4169e1 saddlebrown 8b4513 salmon fa8072 sandybrown f4a460 seagreen 2e8b57 seashell fff5ee sienna a0522d silver c0c0c0 skyblue 87ceeb slateblue 6a5acd slategray 708090 slategrey 708090 snow fffafa springgreen 00ff7f steelblue 4682b4 tan d2b48c teal 008080 thistle d8bfd8 tomato ff6347 turquoise 40e0d0 violet ee82ee wheat f5deb3 white ffffff whitesmoke f5f5f5 yellow ffff00 yellowgreen 9acd32'
/** System colours, as a light page has them. */
const SYSTEM_NAMES =
  'canvas ffffff canvastext 000000 linktext 0000ee visitedtext 551a8b field ffffff fieldtext 000000 buttontext 000000'

interface Notation {
  /** What 100 % of each part stands for. */
  full: Readonly<RgbUnit>
  /** Hues are in degrees; the result may lie outside of sRGB. */
  toSrgb(parts: Readonly<RgbUnit>): RgbUnit
}

/**
 * The order of the parts differs: hue comes first in `hsl` and `hwb` but last in `lch` and
 * `oklch`, and 360 stands in the matching place.
 */
const NOTATIONS: Readonly<Record<string, Notation>> = {
  rgb: { full: [255, 255, 255], toSrgb: (color) => mapped(color, (value) => value / 255) },
  hsl: { full: [360, 100, 100], toSrgb: hslToRgb },
  hwb: { full: [360, 100, 100], toSrgb: hwbToRgb },
  lab: { full: [100, 125, 125], toSrgb: (lab) => d50ToSrgb(d50OfLab(lab)) },
  lch: { full: [100, 150, 360], toSrgb: (lch) => d50ToSrgb(d50OfLab(fromPolar(lch))) },
  oklab: { full: [1, 0.4, 0.4], toSrgb: oklabToSrgb },
  oklch: { full: [1, 0.4, 360], toSrgb: (lch) => oklabToSrgb(fromPolar(lch)) },
}

/** The spaces that `color()` can name. */
const COLOR_SPACES: Readonly<Record<string, Notation['toSrgb']>> = {
  srgb: (color) => [...color],
  'srgb-linear': (color) => mapped(color, linearToSrgb),
  'display-p3': displayP3ToSrgb,
  'a98-rgb': (color) =>
    d50ToSrgb(
      multiplied(
        [0.6097559, 0.2052401, 0.149224, 0.3111242, 0.625656, 0.0632197, 0.0194811, 0.0608902, 0.7448387],
        mapped(color, (value) => value ** (563 / 256)),
      ),
    ),
  'prophoto-rgb': (color) =>
    d50ToSrgb(
      multiplied(
        [0.7976749, 0.1351917, 0.0313534, 0.2880402, 0.7118741, 0.0000857, 0, 0, 0.82521],
        mapped(color, (value) => (value < 1 / 32 ? value / 16 : value ** 1.8)),
      ),
    ),
  // Undoes the transfer curve, which is straight near black. Both branches give about 0.01805
  // where they meet.
  rec2020: (color) =>
    d50ToSrgb(
      multiplied(
        [0.6734241, 0.1656411, 0.1251286, 0.2790177, 0.6753402, 0.0456377, -0.00193, 0.0299784, 0.797333],
        mapped(color, (value) =>
          value < 0.0812429 ? value / 4.5 : ((value + 0.0992968) / 1.0992968) ** (1 / 0.45),
        ),
      ),
    ),
  xyz: d65ToSrgb,
  'xyz-d65': d65ToSrgb,
  'xyz-d50': d50ToSrgb,
}

const DEGREES_OF: Readonly<Record<string, number>> = { deg: 1, grad: 0.9, rad: 180 / Math.PI, turn: 360 }

/**
 * Built at the first lookup of a name, then kept.
 */
let colorByName: ReadonlyMap<string, string> | undefined

/** All that style sheets can name without counting, within sRGB; null for anything else. */
export function parseCssColor(value: string): RgbaUnit | null {
  // The patterns and tables below know lower case only.
  const text = value.trim().toLowerCase()
  if (text === 'transparent') return [0, 0, 0, 0]
  if (text.startsWith('#')) return parseHex(text)
  // Parentheses inside the list, as in `calc()`, don't match. The text is then looked up as a
  // name, isn't found and gives null.
  const [, form = '', list = ''] = /^(\w+)\(([^()]+)\)$/.exec(text) ?? []
  if (!form) {
    colorByName ??= new Map(
      Array.from(`${NAMES} ${SYSTEM_NAMES}`.matchAll(/(\S+) (\S+)/g), ([, name, hex]) => [name!, `#${hex}`]),
    )
    const hex = colorByName.get(text)
    return hex ? parseHexColor(hex) : null
  }
  // Spaces, commas and slashes part alike, so old and new spellings take one path. The filter
  // drops the empty text that a space next to a parenthesis leaves.
  const parts = list.split(/[\s,/]+/).filter(Boolean)
  // Has to come before the count: it removes the space name of `color()`, which would otherwise
  // count as a part.
  const notation = notationOf(form, parts)
  if (!notation || parts.length < 3 || parts.length > 4) return null
  const color = notation.toSrgb(mapTuple(notation.full, (full, index) => numberOf(parts[index]!, full)))
  const all = [...color, numberOf(parts[3] ?? '1', 1)] as RgbaUnit
  // Finiteness is tested before clamping, which would turn an infinite part into a plain 0 or 1.
  return all.every(Number.isFinite) ? mapTuple(all, (part) => Math.min(1, Math.max(0, part))) : null
}

/** Takes the name of its space from the parts. */
function notationOf(form: string, parts: string[]): Notation | undefined {
  // `rgba` and `hsla` share the entries of `rgb` and `hsl`, as alpha is optional in both.
  if (form !== 'color') return NOTATIONS[form.replace(/^(rgb|hsl)a$/, '$1')]
  const toSrgb = COLOR_SPACES[parts.shift() ?? '']
  return toSrgb && { full: [1, 1, 1], toSrgb }
}

function parseHex(text: string): RgbaUnit | null {
  const short = /^#([0-9a-f]{3})([0-9a-f])?$/.exec(text)
  if (!short) return parseHexColor(text)
  const [, digits, alpha = 'f'] = short
  // One digit over 15 equals the doubled pair over 255: 8 / 15 is 136 / 255.
  return [...hexToRgbUnit(`#${digits}`, [0, 0, 0]), Number.parseInt(alpha, 16) / 15]
}

/**
 * `50%` of a full 125 is 62.5, and `0.3turn` is 108. Text that doesn't match, an unknown unit or a
 * number with two dots gives NaN.
 */
function numberOf(text: string, full: number): number {
  if (text === 'none') return 0
  const [, number, unit = ''] = /^([-+]?[\d.]+(?:e[-+]?\d+)?)(%|[a-z]+)?$/.exec(text) ?? []
  const scale = unit === '%' ? full / 100 : unit ? DEGREES_OF[unit] : 1
  return Number(number) * (scale ?? Number.NaN)
}

function mapped([first, second, third]: Readonly<RgbUnit>, change: (value: number) => number): RgbUnit {
  return [change(first), change(second), change(third)]
}

/** By a matrix, row after row. */
function multiplied(matrix: readonly number[], [x, y, z]: Readonly<RgbUnit>): RgbUnit {
  const row = (start: number) => matrix[start]! * x + matrix[start + 1]! * y + matrix[start + 2]! * z
  return [row(0), row(3), row(6)]
}

/**
 * Moves the colour from the D65 white to D50 first. The D65 white (0.95047, 1, 1.08883) becomes
 * about (0.9643, 1, 0.8249).
 */
function d65ToSrgb(color: Readonly<RgbUnit>): RgbUnit {
  return d50ToSrgb(
    multiplied(
      [1.0479298, 0.0229468, -0.0501922, 0.0296278, 0.9904344, -0.0170738, -0.009243, 0.0150552, 0.7518743],
      color,
    ),
  )
}

/** Chroma and hue as the two axes of the plane. */
function fromPolar([lightness, chroma, hue]: Readonly<RgbUnit>): RgbUnit {
  const angle = (hue * Math.PI) / 180
  return [lightness, chroma * Math.cos(angle), chroma * Math.sin(angle)]
}

/** Saturation and lightness are in percent. */
function hslToRgb([hue, saturation, lightness]: Readonly<RgbUnit>): RgbUnit {
  const [full, light] = mapTuple([saturation, lightness], (value) => Math.min(1, Math.max(0, value / 100)))
  const reach = full * Math.min(light, 1 - light)
  const channel = (offset: number) => {
    // The circle has twelve sectors of 30 degrees; `wrap` also brings in negative hues and those
    // past a full turn.
    const sector = wrap(offset + hue / 30, 12)
    return light - reach * Math.max(-1, Math.min(sector - 3, 9 - sector, 1))
  }
  // For hue 120, full saturation and half lightness, the sectors are 4, 0 and 8, which gives [0,
  // 1, 0].
  return [channel(0), channel(8), channel(4)]
}

/** White and black are in percent; together they leave room for the hue, or give a grey. */
function hwbToRgb([hue, white, black]: Readonly<RgbUnit>): RgbUnit {
  // At 80 and 60 the whole is 140: no room is left for the hue, and each channel is 80 / 140. At
  // 10 and 10 it stays 100, and the hue gets 80 of it.
  const whole = Math.max(100, white + black)
  return mapped(hslToRgb([hue, 100, 50]), (value) => (value * (whole - white - black) + white) / whole)
}
