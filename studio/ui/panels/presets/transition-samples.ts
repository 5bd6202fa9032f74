/*
 * Paints the two landscapes that transition previews go between, on the first request, and hands
 * the same pair to each later caller. A shot is built from back to front: sky, sun, far hills,
 * near hills. The canvases are shared, so a caller that drew on them would change the other
 * previews.
 */
import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import { TRANSITION_PREVIEW_SIZE } from '@/gpu/transitions/transition-preview'

let samples: { a: OffscreenCanvas; b: OffscreenCanvas } | undefined

/** Two shots that a preview goes between: a coast at dusk and hills by day. */
export function transitionSamples(): { a: OffscreenCanvas; b: OffscreenCanvas } {
  samples ??= {
    a: drawShot(['#f3b079', '#d97c6c', '#4b4468'], { color: '#fde7c8', x: 216, y: 74 }, [
      '#39324f',
      '#272539',
    ]),
    b: drawShot(['#8fc6de', '#bfe0e4', '#e8f1e6'], { color: '#ffffff', x: 92, y: 52 }, [
      '#6f9a78',
      '#44705c',
    ]),
  }
  return samples
}

function drawShot(
  sky: readonly string[],
  sun: { color: string; x: number; y: number },
  [far, near]: readonly [string, string],
): OffscreenCanvas {
  const { width, height } = TRANSITION_PREVIEW_SIZE
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas, IN_MEMORY)
  const light = context.createLinearGradient(0, 0, 0, 0.7 * height)
  // Spreads the colours evenly: three of them sit at 0, 0.5 and 1. At least two are needed, since
  // one would divide by zero.
  for (const [at, color] of sky.entries()) light.addColorStop(at / (sky.length - 1), color)
  context.fillStyle = light
  context.fillRect(0, 0, width, height)
  context.fillStyle = sun.color
  context.beginPath()
  context.arc(sun.x, sun.y, 20, 0, 2 * Math.PI)
  context.fill()
  // The far hills come first, so that the near ones cover their lower part.
  for (const [color, top, lift] of [
    [far, 112, 26],
    [near, 140, 14],
  ] as const) {
    context.fillStyle = color
    context.beginPath()
    context.moveTo(0, height)
    // The sun's position shifts the wave, which gives the two shots different hills. With a top of
    // 112 and a lift of 26, the far crest stays between 86 and 138.
    for (let x = 0; x <= width; x += 8) context.lineTo(x, top - lift * Math.sin((x + sun.x) / 46))
    context.lineTo(width, height)
    context.fill()
  }
  return canvas
}
