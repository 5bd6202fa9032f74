/*
 * Accepts a Lottie animation written by the agent only if it passes two stages. The first reads
 * the JSON and checks canvas, timing, layer count and every nested value without drawing. The
 * second runs the first again, then loads the animation in the editor's own renderer and looks for
 * visible pixels at a few frames. Only then is the source text wrapped as a file.
 */
import type { LottieGraphic } from '@quobrix/agent-core/graphics/records'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EditGuard } from '@/base/abort-guard'
import { context2D } from '@/base/canvas-pool'
import type { Fields } from '@/document/values/stored-fields'
import { refuseInvalid } from '@/executor/core/errors'
import { openLottieRenderer } from '@/media/frames/lottie-renderer'
import { settledWithin } from '@/media/frames/video-readiness'

const MAX_LAYERS = 128
/**
 * Counts containers as well as the numbers and texts in them.
 */
const MAX_VALUES = 40_000
const MAX_DEPTH = 32
const LONGEST_LOAD_MS = 10_000

/** Image, text and sound. */
const FOREIGN_LAYERS: ReadonlySet<unknown> = new Set([2, 5, 6])

/** The animation that the agent wrote, when it keeps to what is drawn alike everywhere. */
export function validateGeneratedLottie({ data, width, height, fps, durationFrames }: LottieGraphic): Fields {
  const animation = parse(data)
  // Text that can't be parsed arrives here as null, and gets the same answer as JSON that isn't an
  // object.
  if (!isRecord(animation)) refuseInvalid('The Lottie source must be valid JSON.')
  const { w, h, fr, ip, op, layers } = animation
  // Strict comparison: 29.97 doesn't pass for 30, nor does a number written as text.
  if (w !== width || h !== height || fr !== fps || ip !== 0 || op !== durationFrames) {
    refuseInvalid(
      'Lottie w/h/fr/ip/op must match the declared canvas, FPS and frame count, starting at zero.',
    )
  }
  if (!Array.isArray(layers) || layers.length < 1 || layers.length > MAX_LAYERS) {
    refuseInvalid('Use 1 to 128 Lottie layers.')
  }
  checkValues(animation)
  return animation
}

/** The file to import, once the editor itself has drawn something of it. */
export async function renderCheckLottie(
  scene: LottieGraphic,
  guard: EditGuard,
): Promise<{ file: File; resourceHashes: Record<string, string> }> {
  validateGeneratedLottie(scene)
  const canvas = new OffscreenCanvas(scene.width, scene.height)
  const renderer = openLottieRenderer({ canvas, data: scene.data })
  try {
    // Tells a finished load from a wait that merely ran out.
    let isSettled = false
    const ready = renderer.ready.then(() => {
      isSettled = true
    })
    await settledWithin(ready, LONGEST_LOAD_MS, guard.signal)
    guard.assertCurrent()
    if (!isSettled) refuseInvalid('Lottie load timed out.')
    if (!renderer.isLoaded)
      refuseInvalid('The generated Lottie could not load in the actual editor renderer.')
    const { durationFrames: frames } = scene
    let isVisible = false
    // First, middle, last and first again, so the renderer also has to go backwards: 0, 30, 59, 0
    // for 60 frames.
    for (const frame of [0, Math.floor(frames / 2), frames - 1, 0]) {
      renderer.renderFrame(frame)
      // Once something has shown, the pixels are no longer read, but the remaining frames are
      // still rendered.
      isVisible ||= hasInk(canvas)
      guard.assertCurrent()
    }
    if (!isVisible) {
      refuseInvalid(
        'The generated Lottie is blank at its validation frames. Revise its geometry or timing before placing it.',
      )
    }
  } finally {
    renderer.destroy()
  }
  const file = new File([scene.data], `${crypto.randomUUID()}.json`, { type: 'application/json' })
  return { file, resourceHashes: {} }
}

function parse(data: string): unknown {
  try {
    return JSON.parse(data)
  } catch {
    return null
  }
}

/** Depth first; the first fault ends it. */
function checkValues(root: Fields): void {
  let count = 0
  const visit = (value: unknown, depth: number) => {
    // One count runs over the whole tree: value 40,000 passes and the next is refused. The check
    // comes before going deeper, which also bounds the recursion.
    if (++count > MAX_VALUES || depth > MAX_DEPTH) {
      refuseInvalid('The Lottie scene is too complex for this graphics workflow.')
    }
    // JSON has no Infinity, but a number such as 1e999 parses to it.
    if (typeof value === 'number' && !Number.isFinite(value)) refuseInvalid('Lottie values must be finite.')
    if (typeof value !== 'object' || value === null) return
    // Arrays are walked too, with their indexes as keys, so the key rules hold at any depth.
    for (const [key, inner] of Object.entries(value)) {
      checkLottieKey(key, inner)
      visit(inner, depth + 1)
    }
  }
  visit(root, 0)
}

function checkLottieKey(key: string, value: unknown): void {
  const isText = typeof value === 'string'
  // A numeric x is an ordinary value and passes; fPath is refused whatever it holds.
  if ((key === 'x' && isText) || key === 'fPath') {
    refuseInvalid('Generated Lottie expressions and external fonts are not supported.')
  }
  if (key === 'p' && isText) {
    refuseInvalid(
      'Generated Lottie currently supports vector artwork, not external or embedded raster files.',
    )
  }
  // The set holds numbers, so the textual types of shapes, such as "gr", never match.
  if (key === 'ty' && FOREIGN_LAYERS.has(value)) {
    refuseInvalid(
      'Generated Lottie currently supports vector layers, not raster, font-based text or audio layers. Use outlined artwork, HTML or native text.',
    )
  }
}

function hasInk(canvas: OffscreenCanvas): boolean {
  const { data } = context2D(canvas).getImageData(0, 0, canvas.width, canvas.height)
  // Alpha is the fourth byte of each pixel, at 3, 7, 11 and so on; the first one above zero
  // settles it.
  for (let at = 3; at < data.length; at += 4) if (data[at]! > 0) return true
  return false
}
