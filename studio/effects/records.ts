import type { EffectValues } from '@/document/records'

/** One enabled effect as the chain runs it; `px` parameters are already in pixels of the picture. */
export interface EffectChainEntry {
  id: string
  type: string
  name: string
  enabled: true
  params: EffectValues
  timeSeconds: number
  /** The picture for `layerInput`. */
  layer?: CanvasImageSource
  /** The pictures for `layerInputs` or for the inputs of a custom shader, in their order. */
  layers?: (CanvasImageSource | undefined)[]
}

/** size³ RGBA texels, red fastest, then green, then blue. */
export interface CubeLut {
  title?: string
  size: number
  data: Uint8Array<ArrayBuffer>
}

export interface LiquifyStroke {
  tool: 'warp' | 'twirlClockwise' | 'twirlCounterclockwise' | 'pucker' | 'bloat' | 'reconstruct'
  /** Brush radius in frame heights. */
  size: number
  /** 0 to 100. */
  pressure: number
  /** In fractions of the frame. */
  points: [x: number, y: number][]
}

export interface LiquifyPainting {
  /** Width over height of the frame it was painted on. */
  aspect: number
  strokes: LiquifyStroke[]
}

export interface HdrSourceColor {
  transfer: 'pq' | 'hlg'
  primaries: 'bt2020' | 'display-p3' | 'bt709'
}
