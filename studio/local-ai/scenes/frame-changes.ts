/** Hue, saturation and luma of each pixel, 0 to 255. */
export interface FrameFeatures {
  width: number
  height: number
  values: Float32Array
}

interface ChangeParts {
  /** The mean of the three others. */
  contentScore: number
  hueDelta: number
  saturationDelta: number
  lumaDelta: number
}

/** How much a frame differs from the one before. */
export interface FrameScore extends ChangeParts {
  frameIndex: number
  /** Seconds. */
  time: number
  /** Between the frames before and after; small where a single frame stands out. */
  returnScore?: number
}

const HUE_CIRCLE = 255
/** Below it a pixel is grey, whatever its hue. */
const LEAST_SATURATION = 8

export function extractFrameFeatures(rgba: Uint8ClampedArray, width: number, height: number): FrameFeatures {
  const values = new Float32Array(width * height * 3)
  for (let at = 0, to = 0; at < rgba.length; at += 4, to += 3) {
    const [red, green, blue] = [rgba[at]! / 255, rgba[at + 1]! / 255, rgba[at + 2]! / 255]
    const most = Math.max(red, green, blue)
    const range = most - Math.min(red, green, blue)
    values[to] = hueOf(red, green, blue, most, range) * 255
    values[to + 1] = most > 0 ? (range / most) * 255 : 0
    values[to + 2] = (0.299 * red + 0.587 * green + 0.114 * blue) * 255
  }
  return { width, height, values }
}

export function scoreFramePair(earlier: FrameFeatures, later: FrameFeatures): ChangeParts {
  const [before, after] = [earlier.values, later.values]
  const count = Math.max(1, before.length / 3)
  let [hue, saturation, luma] = [0, 0, 0]
  for (let at = 0; at < before.length; at += 3) {
    if (Math.max(before[at + 1]!, after[at + 1]!) >= LEAST_SATURATION) {
      const way = Math.abs(before[at]! - after[at]!)
      hue += 2 * Math.min(way, HUE_CIRCLE - way)
    }
    saturation += Math.abs(before[at + 1]! - after[at + 1]!)
    luma += Math.abs(before[at + 2]! - after[at + 2]!)
  }
  return {
    contentScore: (hue + saturation + luma) / count / 3,
    hueDelta: hue / count,
    saturationDelta: saturation / count,
    lumaDelta: luma / count,
  }
}

/** Takes the frames of a film in their order and keeps their changes, and only the last two frames. */
export class FrameChanges {
  readonly scores: FrameScore[] = []
  frameCount = 0
  private previous: FrameFeatures | null = null
  private beforePrevious: FrameFeatures | null = null

  add(features: FrameFeatures, time: number): void {
    if (this.previous) {
      const last = this.scores.at(-1)
      if (last && this.beforePrevious) {
        last.returnScore = scoreFramePair(this.beforePrevious, features).contentScore
      }
      this.scores.push({ frameIndex: this.frameCount, time, ...scoreFramePair(this.previous, features) })
    }
    this.beforePrevious = this.previous
    this.previous = features
    this.frameCount++
  }
}

/** From 0 to below 1. */
function hueOf(red: number, green: number, blue: number, most: number, range: number): number {
  if (range === 0) return 0
  const sixth =
    most === red
      ? ((green - blue) / range) % 6
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4
  return sixth < 0 ? sixth / 6 + 1 : sixth / 6
}
