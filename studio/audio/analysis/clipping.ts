/** Below this peak nothing was recorded too loud. */
const LEAST_PEAK = 0.01
/** 0.1 dB under the peak: what stays below is no cut top. */
const FLAT_SHARE = 0.9886
const FLAT_TOLERANCE = 1e-6
const LEAST_RUN = 3

export interface Clipping {
  /** Of the samples. */
  share: number
  events: number
}

/** Finds the tops of one channel that are cut flat, piece by piece. */
export class ClippingMeter {
  private peak = 0
  private count = 0
  private over: Tops = { samples: 0, events: 0 }
  /** By their height: only the end tells which of them are the highest of the sound. */
  private readonly flat = new Map<number, Tops>()
  private previous = 0
  private run = 0

  push(samples: Float32Array): void {
    let { peak, previous, run } = this
    for (let i = 0; i < samples.length; i++) {
      const sample = samples[i]!
      const magnitude = Math.abs(sample)
      if (magnitude > peak) peak = magnitude
      const isFlat = run > 0 && Math.abs(sample - previous) <= magnitude * FLAT_TOLERANCE
      if (!isFlat && run > 0) {
        this.endRun(run, previous)
        run = 0
      }
      if (magnitude > 1) {
        this.over.samples++
        if (Math.abs(previous) <= 1) this.over.events++
      } else if (magnitude >= FLAT_SHARE * peak) run++
      previous = sample
    }
    this.count += samples.length
    Object.assign(this, { peak, previous, run })
  }

  result(): Clipping {
    this.endRun(this.run, this.previous)
    this.run = 0
    if (this.peak < LEAST_PEAK) return { share: 0, events: 0 }
    const highest = [...this.flat].filter(([height]) => height >= FLAT_SHARE * this.peak)
    const tops = [this.over, ...highest.map(([, found]) => found)]
    const total = (key: keyof Tops) => tops.reduce((sum, found) => sum + found[key], 0)
    return { share: total('samples') / this.count, events: total('events') }
  }

  private endRun(length: number, sample: number): void {
    if (length < LEAST_RUN) return
    const height = Math.abs(sample)
    const { samples, events } = this.flat.get(height) ?? { samples: 0, events: 0 }
    this.flat.set(height, { samples: samples + length, events: events + 1 })
  }
}

interface Tops {
  samples: number
  events: number
}

export function measureClipping(samples: Float32Array): Clipping {
  const meter = new ClippingMeter()
  meter.push(samples)
  return meter.result()
}
