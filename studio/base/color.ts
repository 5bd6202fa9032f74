/** As a project stores colours: sRGB, each part from 0 to 1. */
export type RgbUnit = [red: number, green: number, blue: number]
export type RgbaUnit = readonly [red: number, green: number, blue: number, alpha: number]
export type Lab = [lightness: number, a: number, b: number]

/** Each 0 to 1, from `#rrggbb` or `#rrggbbaa`; null for anything else. */
export function parseHexColor(text: string): RgbaUnit | null {
  if (!/^#([0-9a-f]{6}|[0-9a-f]{8})$/i.test(text)) return null
  const channel = (start: number) => Number.parseInt(text.slice(start, start + 2), 16) / 255
  return [channel(1), channel(3), channel(5), text.length === 9 ? channel(7) : 1]
}

/** A canvas of that colour lets through what lies behind it. */
export function isSeeThrough(color = ''): boolean {
  return color === 'transparent' || (parseHexColor(color)?.[3] ?? 1) < 1
}

/** `#rrggbb`, with the alpha behind it when the colour is not opaque. */
export function formatHexColor(color: Readonly<RgbUnit> | RgbaUnit): string {
  const digits = color.map((value) =>
    Math.round(Math.min(1, Math.max(0, value)) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  if (digits[3] === 'ff') digits.pop()
  return `#${digits.join('')}`
}

/** Each 0 to 1, also from `#rgb`; anything else gives the fallback. */
export function hexToRgbUnit(text: string, fallback: RgbUnit): RgbUnit {
  const short = /^#([0-9a-f])([0-9a-f])([0-9a-f])$/i.exec(text)
  const color = parseHexColor(
    short
      ? `#${short
          .slice(1)
          .map((digit) => digit + digit)
          .join('')}`
      : text,
  )
  return color ? [color[0], color[1], color[2]] : fallback
}

export function srgbToLinear(value: number): number {
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}

export function linearToSrgb(value: number): number {
  return value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055
}

/** The numbers of the same light with Display P3 primaries. */
export function lightToDisplayP3([red, green, blue]: Readonly<RgbUnit>): RgbUnit {
  return [
    0.8224621 * red + 0.177538 * green,
    0.0331941 * red + 0.9668058 * green,
    0.0170827 * red + 0.0723974 * green + 0.9105199 * blue,
  ]
}

/** Both spaces use the sRGB curve. */
export function srgbToDisplayP3(color: Readonly<RgbUnit>): RgbUnit {
  return lightToDisplayP3(color.map(srgbToLinear) as RgbUnit).map(linearToSrgb) as RgbUnit
}

/** The other way round; channels outside of 0 to 1 are colours that sRGB does not hold. */
export function displayP3ToSrgb(color: Readonly<RgbUnit>): RgbUnit {
  const [red, green, blue] = color.map(srgbToLinear) as RgbUnit
  const light = [
    1.2249402 * red - 0.2249402 * green,
    1.042057 * green - 0.042057 * red,
    1.0982736 * blue - 0.0196376 * red - 0.0786361 * green,
  ]
  return light.map(linearToSrgb) as RgbUnit
}

/** A stored `#rrggbb` as a canvas of that colour space holds it. */
export function hexColorIn(text: string, colorSpace: PredefinedColorSpace, fallback: RgbUnit): RgbUnit {
  const [red, green, blue] = parseHexColor(text) ?? fallback
  return colorSpace === 'display-p3' ? srgbToDisplayP3([red, green, blue]) : [red, green, blue]
}

/** CIELAB under D65 of an sRGB colour, each channel 0 to 1. */
export function labOf(color: Readonly<RgbUnit>): Lab {
  const [red, green, blue] = color.map(srgbToLinear) as RgbUnit
  const x = labCurve((0.4124564 * red + 0.3575761 * green + 0.1804375 * blue) / 0.95047)
  const y = labCurve(0.2126729 * red + 0.7151522 * green + 0.072175 * blue)
  const z = labCurve((0.0193339 * red + 0.119192 * green + 0.9503041 * blue) / 1.08883)
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)]
}

/** The other way round; what sRGB does not hold is clipped. */
export function rgbOfLab([lightness, a, b]: Readonly<Lab>): RgbUnit {
  const middle = (lightness + 16) / 116
  const x = 0.95047 * labRatio(middle + a / 500)
  const y = labRatio(middle)
  const z = 1.08883 * labRatio(middle - b / 200)
  const light = [
    3.2404542 * x - 1.5371385 * y - 0.4985314 * z,
    -0.969266 * x + 1.8760108 * y + 0.041556 * z,
    0.0556434 * x - 0.2040259 * y + 1.0572252 * z,
  ]
  return light.map((value) => linearToSrgb(Math.min(1, Math.max(0, value)))) as RgbUnit
}

/** The white of printed colours, and of `lab()` in style sheets. */
export const D50: Readonly<RgbUnit> = [0.9642, 1, 0.8249]
const D50_TO_SRGB = [
  [3.1338561, -1.6168667, -0.4906146],
  [-0.9787684, 1.9161415, 0.033454],
  [0.0719453, -0.2289914, 1.4052427],
] as const

/** CIEXYZ under D50 of a CIELAB colour under the same white. */
export function d50OfLab([lightness, a, b]: Readonly<Lab>): RgbUnit {
  const middle = (lightness + 16) / 116
  return [D50[0] * labRatio(middle + a / 500), labRatio(middle), D50[2] * labRatio(middle - b / 200)]
}

/** What no screen can show stays below 0 or above 1, so that mixes with it are right. */
export function d50ToSrgb([x, y, z]: Readonly<RgbUnit>): RgbUnit {
  return D50_TO_SRGB.map(([ofX, ofY, ofZ]) => {
    const light = ofX * x + ofY * y + ofZ * z
    return Math.sign(light) * linearToSrgb(Math.abs(light))
  }) as RgbUnit
}

/** What sRGB does not hold is clipped. */
export function oklabToSrgb([lightness, a, b]: Readonly<Lab>): RgbUnit {
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  const channel = (light: number) => linearToSrgb(Math.min(1, Math.max(0, light)))
  return [
    channel(4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short),
    channel(-1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short),
    channel(-0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short),
  ]
}

/** The CIEDE2000 difference of two CIELAB colours. */
export function deltaE2000(first: Readonly<Lab>, second: Readonly<Lab>): number {
  const [l1, a1, b1] = first
  const [l2, a2, b2] = second
  const meanChroma7 = ((Math.hypot(a1, b1) + Math.hypot(a2, b2)) / 2) ** 7
  const stretch = 1.5 - 0.5 * Math.sqrt(meanChroma7 / (meanChroma7 + 25 ** 7))
  const chroma1 = Math.hypot(a1 * stretch, b1)
  const chroma2 = Math.hypot(a2 * stretch, b2)
  const hue1 = hueDegrees(a1 * stretch, b1)
  const hue2 = hueDegrees(a2 * stretch, b2)
  const hasHues = chroma1 * chroma2 !== 0

  let hueStep = hasHues ? hue2 - hue1 : 0
  if (hueStep > 180) hueStep -= 360
  else if (hueStep < -180) hueStep += 360
  const hueDifference = 2 * Math.sqrt(chroma1 * chroma2) * Math.sin(radians(hueStep / 2))

  const lightness = (l1 + l2) / 2
  const chroma = (chroma1 + chroma2) / 2
  const hue = hasHues ? meanHue(hue1, hue2) : hue1 + hue2
  const hueWeight =
    1 -
    0.17 * Math.cos(radians(hue - 30)) +
    0.24 * Math.cos(radians(2 * hue)) +
    0.32 * Math.cos(radians(3 * hue + 6)) -
    0.2 * Math.cos(radians(4 * hue - 63))

  const fromMiddle = (lightness - 50) ** 2
  const lightnessPart = (l2 - l1) / (1 + (0.015 * fromMiddle) / Math.sqrt(20 + fromMiddle))
  const chromaPart = (chroma2 - chroma1) / (1 + 0.045 * chroma)
  const huePart = hueDifference / (1 + 0.015 * chroma * hueWeight)
  const blueTurn =
    -2 *
    Math.sqrt(chroma ** 7 / (chroma ** 7 + 25 ** 7)) *
    Math.sin(radians(60 * Math.exp(-(((hue - 275) / 25) ** 2))))
  return Math.sqrt(lightnessPart ** 2 + chromaPart ** 2 + huePart ** 2 + blueTurn * chromaPart * huePart)
}

function labCurve(ratio: number): number {
  return ratio > 216 / 24389 ? Math.cbrt(ratio) : (ratio * 24389) / 27 / 116 + 16 / 116
}

function labRatio(value: number): number {
  return value ** 3 > 216 / 24389 ? value ** 3 : ((116 * value - 16) * 27) / 24389
}

function hueDegrees(a: number, b: number): number {
  if (a === 0 && b === 0) return 0
  const degrees = (Math.atan2(b, a) * 180) / Math.PI
  return degrees < 0 ? degrees + 360 : degrees
}

function meanHue(first: number, second: number): number {
  const sum = first + second
  if (Math.abs(first - second) <= 180) return sum / 2
  return sum < 360 ? (sum + 360) / 2 : (sum - 360) / 2
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180
}
