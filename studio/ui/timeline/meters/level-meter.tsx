import { useEffect } from 'react'
import { context2D } from '@/base/canvas-pool'
import { useElement } from '@/base/use-element'
import { PlaybackStore } from '@/document/core/playback-store'
import { createMeterLoop, type MeterChannel, type MeterLevels } from './meter-motion'
import './level-meter.css'

/** Pixels of the drawing, which its place stretches. */
const SIZE = { width: 200, height: 5 }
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
  /** Called for each frame while there is sound. */
  readLevels(): MeterLevels
  /** Calls back for sound that comes without playing; answers the end. */
  onOtherSound?(listener: () => void): () => void
}

/** Two bars, left above right, with a mark where each was highest. */
export function LevelMeter({ label, className, readLevels, onOtherSound }: LevelMeterProps) {
  const canvas = useElement<HTMLCanvasElement>()
  useEffect(() => {
    const { draw, readColors } = createPainter(canvas.current)
    const loop = createMeterLoop(readLevels, draw)
    const start = () => {
      readColors()
      loop.wake()
    }
    if (PlaybackStore.getState().isPlaying) start()
    const unsubscribe = PlaybackStore.subscribe(({ isPlaying }, previous) => {
      if (isPlaying && !previous.isPlaying) start()
    })
    const unsubscribeOther = onOtherSound?.(start)
    return () => {
      unsubscribe()
      unsubscribeOther?.()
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

function createPainter(canvas: HTMLCanvasElement) {
  const context = context2D(canvas)
  const colors = ZONES.map(() => '')
  let markColor = ''
  const drawBar = ({ displayPercent, peakPercent }: MeterChannel, y: number) => {
    const pixelsPerPercent = SIZE.width / 100
    for (let zone = 0; zone < ZONES.length; zone++) {
      const from = ZONES[zone]!.from
      const to = Math.min(displayPercent, ZONES[zone + 1]?.from ?? 100)
      if (to <= from) break
      context.fillStyle = colors[zone]!
      context.fillRect(from * pixelsPerPercent, y, (to - from) * pixelsPerPercent, BAR_HEIGHT)
    }
    if (peakPercent < 1) return
    context.fillStyle = markColor
    context.fillRect(Math.min(SIZE.width, peakPercent * pixelsPerPercent) - 2, y, 2, BAR_HEIGHT)
  }
  return {
    draw(left: MeterChannel, right: MeterChannel) {
      context.clearRect(0, 0, SIZE.width, SIZE.height)
      drawBar(left, 0)
      drawBar(right, SIZE.height - BAR_HEIGHT)
    },
    /** They differ between the themes. */
    readColors() {
      const style = getComputedStyle(canvas)
      ZONES.forEach(({ color }, zone) => {
        colors[zone] = style.getPropertyValue(color)
      })
      markColor = style.getPropertyValue('--text-secondary')
    },
  }
}
