/*
 * Draws a stereo level meter on a small canvas. The loop from `createMeterLoop` reads levels,
 * moves both channels towards them and hands them to the painter, which skips drawings that would
 * look the same. Playhead changes step the loop, and sound from elsewhere can wake it through
 * `stepSoon`. The loop and its subscriptions last as long as the effect.
 */
import { useEffect } from 'react'
import { context2D } from '@/base/canvas-pool'
import { useElement } from '@/base/use-element'
import { oncePerTheme } from '../clips/canvas-theme'
import { shownPlayhead } from '../ruler/shown-playhead'
import { createMeterLoop, type MeterChannel, type MeterLevels } from './meter-motion'
import './level-meter.css'

/** Pixels of the drawing, which its place stretches. */
const SIZE = { width: 200, height: 5 }
/**
 * Two bars of 2 in a height of 5 leave one pixel between them.
 */
const BAR_HEIGHT = 2
/** −12 and −3 dB on a scale that begins at −60. */
const ZONES = [
  { from: 0, color: '--good' },
  { from: 80, color: '--warning' },
  { from: 95, color: '--danger' },
]

interface LevelMeterProps {
  label: string
  className?: string
  /** Called for each step. */
  readLevels(): MeterLevels
  /** Calls back for sound that comes without playing; answers the end. */
  onOtherSound?(listener: () => void): () => void
}

/** Two bars, left above right, with a mark where each was highest. */
export function LevelMeter({ label, className, readLevels, onOtherSound }: LevelMeterProps) {
  const canvas = useElement<HTMLCanvasElement>()
  // The loop holds the bars and peaks, so another `readLevels` or `onOtherSound` starts again from
  // zero. Callers have to pass stable functions.
  useEffect(() => {
    const loop = createMeterLoop(readLevels, createPainter(canvas.current))
    const unsubscribe = shownPlayhead.subscribe(loop.step)
    const unsubscribeOther = onOtherSound?.(loop.stepSoon)
    return () => {
      unsubscribe()
      unsubscribeOther?.()
      // A step may have left a timer that would go on drawing after the subscriptions end.
      loop.stop()
    }
  }, [readLevels, onOtherSound])
  return (
    <span
      className={`quobrix-level-meter ${className ?? ''}`}
      role="img"
      aria-label={label}
      data-tooltip={label}
    >
      <canvas ref={canvas} {...SIZE} />
    </span>
  )
}

const meterColors = oncePerTheme((canvas) => {
  const style = getComputedStyle(canvas)
  return {
    zones: ZONES.map(({ color }) => style.getPropertyValue(color)),
    mark: style.getPropertyValue('--text-secondary'),
  }
})

function createPainter(canvas: HTMLCanvasElement) {
  const context = context2D(canvas)
  const drawBar = ({ displayPercent, peakPercent }: MeterChannel, y: number) => {
    const colors = meterColors(canvas)
    const pixelsPerPercent = SIZE.width / 100
    // A level of 90 fills 0 to 160 px in the first colour and 160 to 180 in the second; the third
    // zone begins at 95, above the level, and ends the loop.
    for (let zone = 0; zone < ZONES.length; zone++) {
      const from = ZONES[zone]!.from
      const to = Math.min(displayPercent, ZONES[zone + 1]?.from ?? 100)
      if (to <= from) break
      context.fillStyle = colors.zones[zone]!
      context.fillRect(from * pixelsPerPercent, y, (to - from) * pixelsPerPercent, BAR_HEIGHT)
    }
    if (peakPercent < 1) return
    context.fillStyle = colors.mark
    // Ends at the peak and stays inside the canvas: a peak of 100 covers 198 to 200 px.
    context.fillRect(Math.min(SIZE.width, peakPercent * pixelsPerPercent) - 2, y, 2, BAR_HEIGHT)
  }
  let drawn = ''
  return (left: MeterChannel, right: MeterChannel) => {
    const percents = [left, right].flatMap(({ displayPercent, peakPercent }) => [displayPercent, peakPercent])
    // Compared in whole pixels, two to a percent: 50.1 and 50.2 both give 100 and count as the
    // same picture.
    const look = percents.map((percent) => Math.round((percent * SIZE.width) / 100)).join()
    // Each drawing has the browser lay out and paint the page around it.
    if (look === drawn) return
    drawn = look
    context.clearRect(0, 0, SIZE.width, SIZE.height)
    drawBar(left, 0)
    drawBar(right, SIZE.height - BAR_HEIGHT)
  }
}
