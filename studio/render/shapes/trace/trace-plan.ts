import { type ColorShape, traceColorShapes } from './color-shapes'
import { type FoundLine, type InkedLine, takeOutLetters } from './letters'
import { analyseColors, MOST_COLORS, type PicturePixels } from './palette'

export interface TraceRequest {
  pixels: PicturePixels
  /** 0 to 100. */
  detail: number
  colors?: number
  /** Without it, the colours decide. */
  as?: 'shapes' | 'picture'
  lines: readonly FoundLine[]
  /** Answers the picture without its letters. */
  wantsPlate?: boolean
}

export interface TracedPlan {
  kind: 'vector' | 'picture'
  /** The share of the picture that a few colours cover. */
  coverage: number
  shapes: ColorShape[]
  texts: InkedLine[]
  plate?: PicturePixels
}

/** From this coverage on a picture counts as flat art. */
const FLAT_ART = 0.8

/** What a picture becomes. Writes into its pixels where there are letters to take out. */
export function planTrace({ pixels, detail, colors, as, lines, wantsPlate }: TraceRequest): TracedPlan {
  const texts = takeOutLetters(pixels, lines)
  if (wantsPlate) return { kind: 'picture', coverage: 0, shapes: [], texts, plate: pixels }
  const found = analyseColors(pixels)
  const kind = as === 'shapes' || (!as && found.coverage >= FLAT_ART) ? 'vector' : 'picture'
  const count = Math.min(MOST_COLORS, Math.max(1, Math.round(colors ?? found.colors)))
  return {
    kind,
    coverage: found.coverage,
    texts,
    shapes: kind === 'vector' ? traceColorShapes(pixels, count, detail) : [],
  }
}
