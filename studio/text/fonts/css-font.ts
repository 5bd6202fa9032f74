import type { Canvas2D } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import { fontLoadGeneration } from './load-notices'
import { DEFAULT_FONT_FAMILY } from './shipped-faces'

/** A family name as CSS takes it, whatever letters it holds. */
export function cssFamily(family: string): string {
  return `"${family.replaceAll(/["\\]/g, '\\$&').replaceAll(/[\n\r\f]/g, ' ')}"`
}

/** The font shorthand with its families in the order in which they are asked for a letter. */
export function cssFontOf(font: {
  fontStyle: string
  fontWeight: number
  fontSize: number
  families: readonly string[]
}): string {
  const families = [...new Set([...font.families, DEFAULT_FONT_FAMILY])].map(cssFamily)
  return `${font.fontStyle} ${font.fontWeight} ${font.fontSize}px ${families.join(', ')}, sans-serif`
}

/** The family that a font shorthand of ours names first. */
export function firstFamilyOf(cssFont: string): string {
  const quoted = /"((?:[^"\\]|\\.)*)"/.exec(cssFont)?.[1] ?? ''
  return quoted.replaceAll(/\\(.)/g, '$1')
}

/**
 * A worker keeps to the faces that it first found for a font, also on other canvases. A family that nobody has, new with
 * each load of faces, makes it look again.
 */
export function setCanvasFont(context: Canvas2D, cssFont: string): void {
  context.font = `${cssFont}, "load ${fontLoadGeneration()}"`
}

/** px. Text is measured at one size for all, so that no layout depends on the scale at which it is drawn. */
const MEASURING_SIZE = 1000

const measuringFonts = new LruCache<string, { font: string; scale: number }>({ maxEntries: 1000 })

/** The font at the size in which text is measured, and what turns those px into its own. */
export function measuringFontOf(cssFont: string): { font: string; scale: number } {
  const known = measuringFonts.get(cssFont)
  if (known) return known
  const size = fontSizeOf(cssFont)
  const measuring =
    size > 0
      ? { font: cssFont.replace(/[\d.]+px/, `${MEASURING_SIZE}px`), scale: size / MEASURING_SIZE }
      : { font: cssFont, scale: 1 }
  measuringFonts.set(cssFont, measuring)
  return measuring
}

export function fontSizeOf(cssFont: string): number {
  return Number(/([\d.]+)px/.exec(cssFont)?.[1] ?? 0)
}
