/*
 * Paints a landscape from fixed numbers, without chance, so that the same size and time give the
 * same scene again and results can be compared between runs. All measures are shares of the width
 * or height, which keeps the layout alike at every size.
 */
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'

const DAY = { sky: ['#3f8fd6', '#bfe0ee', '#fbe9c4'], hills: ['#7fb58a', '#4b8f6c', '#2b6350'], sunAt: 0.7 }
const NIGHT = {
  sky: ['#0d1440', '#6a3d7c', '#d9737a'],
  hills: ['#54356b', '#38265a', '#1e1a42'],
  sunAt: 0.28,
}

/** Hills under a low sun: slopes, edges and flat colour for effects to work on. */
export function drawTestScene({ width, height }: Size, time: 'day' | 'night' = 'day'): OffscreenCanvas {
  const { sky, hills, sunAt } = time === 'day' ? DAY : NIGHT
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const gradient = context.createLinearGradient(0, 0, 0, height)
  // Three colours land at 0, 0.5 and 1.
  for (const [index, color] of sky.entries()) gradient.addColorStop(index / (sky.length - 1), color)
  context.fillStyle = gradient
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#fff7b8'
  context.beginPath()
  context.arc(width * sunAt, height * 0.3, height * 0.14, 0, 2 * Math.PI)
  context.fill()
  // Painted from back to front: each row starts lower and covers the foot of the one before.
  hills.forEach((color, row) => {
    context.fillStyle = color
    context.beginPath()
    context.moveTo(0, height)
    for (let step = 0; step <= 100; step++) {
      // The two waves add up to at most 0.12, so the middle row, centred at 0.65, stays between
      // 0.53 and 0.77 of the height.
      const wave = 0.1 * Math.sin(step / (15 + 6 * row) + 2 * row) + 0.02 * Math.sin(step / 4)
      context.lineTo((width * step) / 100, height * (0.5 + 0.15 * row + wave))
    }
    context.lineTo(width, height)
    context.fill()
  })
  return canvas
}
