/*
 * Draws a sample's waveform and the trim overlay on a canvas. `prepareWaveCanvas` has to come
 * first at each repaint, as it sizes and empties the canvas; the wave follows, and the overlay
 * goes on top to darken what is cut off. Both drawing functions work in shown units and leave the
 * pixel density to the context's scale.
 */
import { IN_MEMORY } from '@/base/canvas-pool'
import type { SoundPeaks } from '@/media/waveform/peaks'
import { computeWaveformColumns, drawWaveformBars } from '@/media/waveform/waveform-drawing'

/** In the units that the canvas is shown in. */
interface CanvasView {
  context: CanvasRenderingContext2D
  width: number
  height: number
}

/** Shares of the sample's length, 0 to 1. */
export interface TrimSelection {
  start: number
  end: number
}

const HANDLE_WIDTH = 6
const HANDLE_COLOR = '#3b9bff'
/**
 * Shadows ignore the context's scale, so this counts canvas pixels: at a ratio of 2 it spans 4
 * shown units.
 */
const GLOW = 8

/** Null when the canvas can't be drawn on. */
export function prepareWaveCanvas(canvas: HTMLCanvasElement): CanvasView | null {
  const context = canvas.getContext('2d', IN_MEMORY)
  if (!context) return null
  const { width, height } = canvas.getBoundingClientRect()
  const ratio = Math.max(1, window.devicePixelRatio)
  // Setting the size also resets the context, so the scale below doesn't pile up over repaints. A
  // width of 300.5 at a ratio of 1.5 gives 450 pixels; a canvas without a size still gets one.
  canvas.width = Math.max(1, Math.floor(width * ratio))
  canvas.height = Math.max(1, Math.floor(height * ratio))
  context.scale(ratio, ratio)
  context.clearRect(0, 0, width, height)
  return { context, width, height }
}

export function drawSampleWave(
  { context, width, height }: CanvasView,
  { peaks, sampleRate, duration, channels }: SoundPeaks,
  color: string,
): void {
  const wave = { peaks, sampleRate, stereo: channels > 1, maxPeak: 1, durationSeconds: duration, width }
  drawWaveformBars(context, computeWaveformColumns(wave), { x: 0, y: 0, width, height }, color)
}

/** What is cut off lies in the dark, between handles for the pointer. */
export function drawTrimOverlay({ context, width, height }: CanvasView, { start, end }: TrimSelection): void {
  // For a width of 400 and a selection of 0.25 to 0.75, the dark covers 0 to 100 and 300 to 400,
  // and the handles cover 97 to 103 and 297 to 303.
  const [left, right] = [start * width, end * width]
  context.fillStyle = 'rgb(0 0 0 / 58%)'
  context.fillRect(0, 0, left, height)
  context.fillRect(right, 0, width - right, height)
  context.fillStyle = HANDLE_COLOR
  // Set after the dark areas are filled, so that just the handles glow.
  context.shadowColor = HANDLE_COLOR
  context.shadowBlur = GLOW
  for (const x of [left, right]) context.fillRect(x - HANDLE_WIDTH / 2, 0, HANDLE_WIDTH, height)
  context.shadowBlur = 0
}
