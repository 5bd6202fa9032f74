export type BiquadKind = 'highpass' | 'lowpass' | 'bandpass'
export type SoundBand = 'low' | 'mid' | 'high'

/** Designs above this share of the sample rate would fold over. */
const HIGHEST_FREQUENCY_SHARE = 0.45

const BANDS: Record<SoundBand, { kind: BiquadKind; frequencyHz: number; q: number }> = {
  low: { kind: 'lowpass', frequencyHz: 250, q: Math.SQRT1_2 },
  mid: { kind: 'bandpass', frequencyHz: 1000, q: 1 },
  high: { kind: 'highpass', frequencyHz: 4000, q: Math.SQRT1_2 },
}

/** A second-order filter with the state of two channels; it passes the sound unchanged until it is set. */
export class Biquad {
  private b0 = 1
  private b1 = 0
  private b2 = 0
  private a1 = 0
  private a2 = 0
  private readonly z1 = new Float64Array(2)
  private readonly z2 = new Float64Array(2)

  /** Keeps the state, so that the frequency may move while it sounds. */
  set(kind: BiquadKind, frequencyHz: number, q: number, sampleRate: number): void {
    const w = (2 * Math.PI * Math.min(frequencyHz, HIGHEST_FREQUENCY_SHARE * sampleRate)) / sampleRate
    const cos = Math.cos(w)
    const alpha = Math.sin(w) / (2 * q)
    const a0 = 1 + alpha
    if (kind === 'bandpass') {
      this.b0 = alpha / a0
      this.b1 = 0
      this.b2 = -alpha / a0
    } else {
      const sum = kind === 'highpass' ? 1 + cos : 1 - cos
      this.b0 = sum / 2 / a0
      this.b1 = (kind === 'highpass' ? -sum : sum) / a0
      this.b2 = this.b0
    }
    this.a1 = (-2 * cos) / a0
    this.a2 = (1 - alpha) / a0
  }

  step(channel: 0 | 1, x: number): number {
    const y = this.b0 * x + this.z1[channel]!
    this.z1[channel] = this.b1 * x - this.a1 * y + this.z2[channel]!
    this.z2[channel] = this.b2 * x - this.a2 * y
    return y
  }
}

/** Lets one band of a sound pass. */
export function audioBandBiquad(band: SoundBand, sampleRate: number): Biquad {
  const filter = new Biquad()
  const { kind, frequencyHz, q } = BANDS[band]
  filter.set(kind, frequencyHz, q, sampleRate)
  return filter
}
