import { linearToSrgb, parseHexColor, type RgbUnit, srgbToLinear } from '@/base/color'

/** Both spaces use the sRGB curve. */
export function srgbToDisplayP3(color: Readonly<RgbUnit>): RgbUnit {
  const [red, green, blue] = color.map(srgbToLinear) as RgbUnit
  return [
    linearToSrgb(0.8224621 * red + 0.177538 * green),
    linearToSrgb(0.0331941 * red + 0.9668058 * green),
    linearToSrgb(0.0170827 * red + 0.0723974 * green + 0.9105199 * blue),
  ]
}

/** A stored `#rrggbb` as a canvas of that colour space holds it. */
export function hexColorIn(text: string, colorSpace: PredefinedColorSpace, fallback: RgbUnit): RgbUnit {
  const [red, green, blue] = parseHexColor(text) ?? fallback
  return colorSpace === 'display-p3' ? srgbToDisplayP3([red, green, blue]) : [red, green, blue]
}
