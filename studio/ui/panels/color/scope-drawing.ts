/*
 * Draws waveform, parade and vectorscope with one GPU renderer, and the histogram on its own path
 * without it. A caller opens a drawing, sets a picture, draws as many scopes of it as needed and
 * disposes of the drawing at the end. The renderer draws on a single plate, so each result has to
 * be copied to its target before the next draw. Coloured waveforms pass through a second canvas,
 * where they are tinted.
 */
import { type Canvas2D, context2D } from '@/base/canvas-pool'
import { ScopeRenderer } from '@/render/preview/scope-renderer'
import { drawLumaHistogram, RED_AND_BLUE_LUMA } from './luma-histogram'
import { pixelsOf } from './shown-picture'

export type ScopeName = 'waveform' | 'parade' | 'vectorscope' | 'histogram'
export type ChannelMode = 'rgb' | 'r' | 'g' | 'b' | 'luma'

interface Trace {
  /** What red and blue weigh; green has the rest. */
  weights: { red: number; blue: number }
  color: string
}

/**
 * Used in place of the luma weights, so that a waveform shows one channel alone. For green both
 * are 0, which leaves it the full weight of 1.
 */
const TRACES: Record<'r' | 'g' | 'b', Trace> = {
  r: { weights: { red: 1, blue: 0 }, color: '#ff5a5a' },
  g: { weights: { red: 0, blue: 0 }, color: '#5ae06e' },
  b: { weights: { red: 0, blue: 1 }, color: '#6a8cff' },
}

/** All scopes are drawn here, then copied to where they are seen. */
const PLATE = { width: 1024, height: 512 }

/** Draws every scope of one picture after another with the same renderer. */
export class ScopeDrawing {
  private readonly plate = new OffscreenCanvas(PLATE.width, PLATE.height)
  private readonly tinted = context2D(new OffscreenCanvas(PLATE.width, PLATE.height))

  /** Null without a GPU. */
  static async open(): Promise<ScopeDrawing | null> {
    const renderer = await ScopeRenderer.create()
    if (!renderer) return null
    const drawing = new ScopeDrawing(renderer)
    // If the plate cannot be configured, no drawing reaches the caller to dispose of, so the
    // renderer is destroyed here.
    if (renderer.configureCanvas(drawing.plate)) return drawing
    renderer.destroy()
    return null
  }

  /**
   * Private, so that a drawing comes only from `open`, which configures the plate first.
   */
  private constructor(private readonly renderer: ScopeRenderer) {}

  setPicture(picture: OffscreenCanvas): void {
    this.renderer.uploadFrame(picture)
  }

  /** `mode` is for the waveform. */
  draw(scope: Exclude<ScopeName, 'histogram'>, canvas: HTMLCanvasElement, mode: ChannelMode): void {
    const context = context2D(canvas)
    const { renderer, plate } = this
    // Set on every draw, because drawing single channels leaves their weights behind in the
    // renderer.
    renderer.setMatrix(RED_AND_BLUE_LUMA.srgb.red, RED_AND_BLUE_LUMA.srgb.blue)
    if (scope === 'waveform' && mode !== 'luma') {
      this.drawChannels(context, mode)
      return
    }
    if (scope === 'waveform') renderer.drawWaveform()
    else if (scope === 'parade') renderer.drawParade()
    else renderer.drawVectorscope()
    copyTo(context, plate, 'copy')
  }

  dispose(): void {
    this.renderer.destroy()
  }

  private drawChannels(context: Canvas2D, mode: 'rgb' | 'r' | 'g' | 'b'): void {
    const traces = mode === 'rgb' ? Object.values(TRACES) : [TRACES[mode]]
    for (const [at, { weights, color }] of traces.entries()) {
      this.renderer.setMatrix(weights.red, weights.blue)
      this.renderer.drawWaveform()
      copyTo(this.tinted, this.plate, 'copy')
      // Multiplying keeps black black and turns white into the colour: a grey of 128 under #ff5a5a
      // becomes (128, 45, 45).
      this.tinted.globalCompositeOperation = 'multiply'
      this.tinted.fillStyle = color
      this.tinted.fillRect(0, 0, PLATE.width, PLATE.height)
      // The first trace replaces the old picture, the others add their light to it. Where all
      // three are at full strength, every channel exceeds 255 and is cut off there, which gives
      // white.
      copyTo(context, this.tinted.canvas, at === 0 ? 'copy' : 'lighter')
    }
  }
}

export function drawHistogram(picture: OffscreenCanvas, canvas: HTMLCanvasElement): void {
  drawLumaHistogram(pixelsOf(picture), context2D(canvas))
}

/**
 * Scales the picture to the target's size. The operation stays set on the context, so each user of
 * it sets its own first.
 */
function copyTo(context: Canvas2D, picture: OffscreenCanvas, operation: GlobalCompositeOperation): void {
  context.globalCompositeOperation = operation
  context.drawImage(picture, 0, 0, context.canvas.width, context.canvas.height)
}
