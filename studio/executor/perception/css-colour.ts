import { srgbToLinear } from '@/base/color'

/** Channels 0 to 255, alpha 0 to 1. */
export interface CssColour {
  red: number
  green: number
  blue: number
  alpha: number
}

let painter: OffscreenCanvasRenderingContext2D | null | undefined

/** How opaque a colour's text says it is; a colour that isn't there hides nothing of what it stands for. */
export function colourAlpha(text: string | undefined): number {
  const colour = text?.trim().toLowerCase()
  if (!colour) return 1
  if (colour === 'transparent') return 0
  const [, hex] = /^#([\da-f]+)$/.exec(colour) ?? []
  if (hex?.length === 3 || hex?.length === 6) return 1
  if (hex?.length === 4) return Number.parseInt(hex.slice(3).repeat(2), 16) / 255
  if (hex?.length === 8) return Number.parseInt(hex.slice(6), 16) / 255
  const [, channels] = /^(?:rgb|hsl)a?\((.*)\)$/.exec(colour) ?? []
  if (channels !== undefined) {
    const alpha = channels.split('/')[1] ?? channels.split(',')[3]
    if (alpha === undefined) return 1
    return Number.parseFloat(alpha) / (alpha.trim().endsWith('%') ? 100 : 1)
  }
  return colourPainter() ? (parseCssColour(colour)?.alpha ?? 0) : 1
}

/** Any colour that a canvas takes; nothing for an invalid or wholly transparent one. */
export function parseCssColour(text: string): CssColour | undefined {
  const context = colourPainter()
  if (!context) return undefined
  context.clearRect(0, 0, 1, 1)
  context.fillStyle = 'transparent'
  context.fillStyle = text
  context.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(0, 0, 1, 1).data
  return alpha === 0 ? undefined : { red, green, blue, alpha: alpha / 255 }
}

/** Relative luminance, 0 to 1; channels 0 to 255. */
export function luminanceOf({ red, green, blue }: Omit<CssColour, 'alpha'>): number {
  return (
    0.2126 * srgbToLinear(red / 255) + 0.7152 * srgbToLinear(green / 255) + 0.0722 * srgbToLinear(blue / 255)
  )
}

/** Of the colour itself; nothing where it is fainter than `minAlpha`. */
export function colourLuminance(text: string | undefined, minAlpha: number): number | undefined {
  if (!text || colourAlpha(text) < minAlpha) return undefined
  const colour = parseCssColour(text)
  return colour && luminanceOf(colour)
}

function colourPainter(): OffscreenCanvasRenderingContext2D | null {
  if (painter === undefined) {
    painter =
      typeof OffscreenCanvas === 'undefined'
        ? null
        : new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  }
  return painter
}
