/*
 * Measures text widths at the font that measuringFontOf yields and multiplies them by its scale on
 * the way out. A miss is measured on a private canvas that first takes over the caller's settings,
 * or on the caller's context where no private one can be had.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { measuringFontOf } from '../fonts/css-font'
import { fontLoadGeneration } from '../fonts/load-notices'

const MAX_WIDTHS = 1000

/** What changes the advance of a text beside its font. */
const SETTINGS = ['fontKerning', 'fontStretch', 'fontVariantCaps', 'textRendering', 'wordSpacing'] as const

/** The widths of texts, measured once while no further font comes in. */
export class TextMeasureCache {
  /** In the order in which they were measured. */
  private readonly widths = new Map<string, number>()
  private measuring: OffscreenCanvasRenderingContext2D | null = null

  measure(context: Canvas2D, text: string, letterSpacing: number): number {
    const { font, scale } = measuringFontOf(context.font)
    // At a scale of 2, a spacing of 6 is measured as 3 and becomes 6 again in the scaled width.
    const spacing = letterSpacing / scale
    const settings = SETTINGS.map((name) => context[name]).join('|')
    // With the load generation in the key, widths taken before another font came in are no longer
    // found.
    const key = `${fontLoadGeneration()}|${font}|${settings}|${text}|${spacing}`
    const known = this.widths.get(key)
    if (known !== undefined) return known * scale
    const width = this.measureAnew(context, font, text, spacing)
    // A hit does not renew an entry, so the width measured first goes, not the one used least.
    if (this.widths.size >= MAX_WIDTHS) this.widths.delete(this.widths.keys().next().value!)
    this.widths.set(key, width)
    return width * scale
  }

  clear(): void {
    this.widths.clear()
    this.measuring = null
  }

  private measureAnew(context: Canvas2D, font: string, text: string, letterSpacing: number): number {
    this.measuring ??= new OffscreenCanvas(1, 1).getContext('2d')
    const target = this.measuring ?? context
    target.font = font
    target.direction = context.direction
    for (const name of SETTINGS) Object.assign(target, { [name]: context[name] })
    target.letterSpacing = `${letterSpacing}px`
    return target.measureText(text).width
  }
}
