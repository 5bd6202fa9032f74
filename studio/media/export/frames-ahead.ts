import { firstOf } from '@/base/known-entries'
import type { GraphicFrameArguments, GraphicFrameRequest } from '../records'

/** As many as a scene has pages. */
const FRAMES_AHEAD = 3
/** A clip that ends before then pays for no second page. */
const STEADY_FRAMES = 5
/** Of a frame; places between two frames are reckoned. */
const TOLERANCE = 1e-6
/** Pictures that nobody has come for by then, as those past the end of a clip, only take memory. */
const KEPT_MS = 10_000

/** Tells which frames of a scene to draw ahead: none until it has played evenly for a while, then each once. */
export function createPlaybackGuess(): (request: GraphicFrameRequest) => number[] {
  const plays = new Map<string, { frame: number; step: number; evenSteps: number }>()
  return ({ scene, frame, values, background, inputs, parts }) => {
    const look = lookOf(values, background, inputs, parts)
    if (look === null) return []
    const key = scene.revision + look
    const last = plays.get(key)
    const step = last ? frame - last.frame : 0
    const isEven = last !== undefined && step !== 0 && Math.abs(step - last.step) < TOLERANCE
    const evenSteps = isEven ? last.evenSteps + 1 : 0
    plays.set(key, { frame, step, evenSteps })
    if (evenSteps < STEADY_FRAMES) return []
    const steps = evenSteps === STEADY_FRAMES ? [1, 2, FRAMES_AHEAD] : [FRAMES_AHEAD]
    return steps
      .map((count) => frame + count * step)
      .filter((next) => next >= 0 && next < scene.durationFrames)
  }
}

/** Pictures of one scene that were drawn before they are asked for. */
export class FramesAhead {
  /** Null for those that failed; the oldest first. */
  private readonly drawings = new Map<string, Promise<ImageBitmap | null>>()
  private expiry: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly draw: (...request: GraphicFrameArguments) => Promise<ImageBitmap>) {}

  add(...request: GraphicFrameArguments): void {
    const key = keyOf(request)
    if (key === null || this.drawings.has(key)) return
    const drawing = this.draw(...request).catch(() => null)
    this.drawings.set(key, drawing)
    if (this.drawings.size > FRAMES_AHEAD) this.drop(firstOf([...this.drawings.keys()]))
    clearTimeout(this.expiry)
    this.expiry = setTimeout(() => this.clear(), KEPT_MS)
  }

  /** Whoever takes a picture closes it. */
  async take(...request: GraphicFrameArguments): Promise<ImageBitmap | null> {
    const key = keyOf(request)
    const drawing = key !== null && this.drawings.get(key)
    if (!drawing) return null
    this.drawings.delete(key)
    return drawing
  }

  clear(): void {
    clearTimeout(this.expiry)
    for (const key of [...this.drawings.keys()]) this.drop(key)
  }

  private drop(key: string): void {
    this.drawings.get(key)?.then((image) => image?.close())
    this.drawings.delete(key)
  }
}

function keyOf([frame, ...look]: GraphicFrameArguments): string | null {
  const key = lookOf(...look)
  return key && Math.round(frame / TOLERANCE) + key
}

type Look = GraphicFrameArguments extends [number, ...infer Rest] ? Rest : never

/** All but the frame; null where the scene reads layers whose pictures and places are known only in their frame. */
function lookOf(...[values, background, inputs, parts]: Look): string | null {
  if (background || inputs?.matte || inputs?.track) return null
  const { words = [], beats } = inputs ?? {}
  // Thousands of words that stay the same; their ends tell them from others.
  return JSON.stringify([
    ...[values, parts, words.length, words[0], words.at(-1)],
    ...[beats?.bpm, beats?.beats.length, beats?.beats[0], beats?.beats.at(-1)],
  ])
}
