import type { SceneCut } from '../records'

interface SeenFrame {
  /** Seconds. */
  time: number
  histogram: Float32Array
  /** Since the frame before. */
  change: number
}

/** Parts of the picture: two shots of one place share their colours, but not where these are. */
const COLUMNS = 4
const ROWS = 3
/** Steps of brightness and of two colour differences. */
const STEPS = 8
const PART_SIZE = 3 * STEPS
/** How far apart the colours of one brightness lie in these steps. */
const COLOR_SPREAD = 0.8
const DARKEST = 8

/** Share of the picture that a cut changes. */
const LEAST_CHANGE = 0.1
/** Times the changes around it. */
const LEAST_RATIO = 3
/** Changes on each side that a change is compared with. */
const NEIGHBOURS = 2
/** Keeps what hardly changes from counting as still. */
const USUAL_CHANGE = 0.01
/** For so long the picture stays different across a cut; most flashes are over by then. */
const LASTING_SECONDS = 0.25
const LASTING_CHANGE = 0.07
/** Of a part's pixels, where it is a bar beside the picture. */
const BLACK_SHARE = 0.95

/** Takes the frames of a film in their order and finds where another shot begins; holds only the last few. */
export class HistogramCuts {
  private readonly cuts: SceneCut[] = []
  private readonly frames: SeenFrame[] = []
  /** Place of the first frame that was not judged yet. */
  private next = 1

  add(rgba: Uint8ClampedArray, width: number, height: number, time: number): void {
    const histogram = histogramOf(rgba, width, height)
    const previous = this.frames.at(-1)
    this.frames.push({ time, histogram, change: previous ? changeBetween(previous.histogram, histogram) : 0 })
    this.judgeUntil(time - LASTING_SECONDS)
    while (this.next > 1 && this.frames[0]!.time < time - 3 * LASTING_SECONDS) {
      this.frames.shift()
      this.next--
    }
  }

  finish(): SceneCut[] {
    this.judgeUntil(Number.POSITIVE_INFINITY)
    return this.cuts
  }

  private judgeUntil(latest: number): void {
    for (; this.next < this.frames.length && this.frames[this.next]!.time <= latest; this.next++) {
      const { time, change } = this.frames[this.next]!
      if (this.standsOut(this.next) && this.isLasting(this.next)) this.cuts.push({ time, score: change })
    }
  }

  private standsOut(at: number): boolean {
    const { change } = this.frames[at]!
    if (change < LEAST_CHANGE) return false
    const around = [
      ...this.frames.slice(Math.max(1, at - NEIGHBOURS), at),
      ...this.frames.slice(at + 1, at + 1 + NEIGHBOURS),
    ]
    const usual = around.reduce((sum, frame) => sum + frame.change, 0) / Math.max(1, around.length)
    return change >= LEAST_RATIO * Math.max(USUAL_CHANGE, usual)
  }

  private isLasting(at: number): boolean {
    const [last, first] = [this.frames[at - 1]!, this.frames[at]!]
    return this.frames.every((frame, place) => {
      if (Math.abs(frame.time - first.time) > LASTING_SECONDS) return true
      const { histogram } = place < at ? first : last
      return changeBetween(histogram, frame.histogram) >= LASTING_CHANGE
    })
  }
}

/** Shares of each part's pixels; a value between two steps counts for both, so that noise moves little. */
function histogramOf(rgba: Uint8ClampedArray, width: number, height: number): Float32Array {
  const histogram = new Float32Array(COLUMNS * ROWS * PART_SIZE)
  const share = (COLUMNS * ROWS) / (width * height)
  const count = (from: number, value: number) => {
    const place = Math.max(0, Math.min(1, value)) * (STEPS - 1)
    const step = Math.min(STEPS - 2, Math.floor(place))
    histogram[from + step]! += share * (step + 1 - place)
    histogram[from + step + 1]! += share * (place - step)
  }
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor((y * ROWS) / height) * COLUMNS
    for (let x = 0; x < width; x++, at += 4) {
      const from = (row + Math.floor((x * COLUMNS) / width)) * PART_SIZE
      const [red, green, blue] = [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!]
      const luma = 0.299 * red + 0.587 * green + 0.114 * blue
      // By the root, dark films differ as much as bright ones.
      const spread = COLOR_SPREAD / Math.sqrt(255 * Math.max(DARKEST, luma))
      count(from, Math.sqrt(luma / 255))
      count(from + STEPS, 0.5 + spread * (red - luma))
      count(from + 2 * STEPS, 0.5 + spread * (blue - luma))
    }
  }
  return histogram
}

/** 0 to 1. */
function changeBetween(one: Float32Array, other: Float32Array): number {
  let [sum, parts] = [0, 0]
  for (let part = 0; part < one.length; part += PART_SIZE) {
    if (Math.min(one[part]!, other[part]!) > BLACK_SHARE) continue
    parts++
    for (let at = part; at < part + PART_SIZE; at++) sum += Math.abs(one[at]! - other[at]!)
  }
  // Each part has three histograms, and what leaves a step turns up in another.
  return sum / 6 / Math.max(1, parts)
}
