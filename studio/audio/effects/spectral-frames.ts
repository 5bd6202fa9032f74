import { fftInPlace } from '@/base/fft'
import type { AudioEffectProcessor } from './processor'

const FRAME = 1024
const HOP = 256
/** Four frames overlap, and the squares of their windows add up to this. */
const OVERLAP_SUM = 2

/** Bins from 0 Hz to half the sample rate. */
export const SPECTRUM_BINS = FRAME / 2 + 1
export const SPECTRAL_LATENCY = FRAME

/** Fills the linear gain of each bin from the power of both channels together. */
export type ShapeSpectrum = (power: Float64Array, gains: Float64Array) => void

export function spectralHopsPerSecond(sampleRate: number): number {
  return sampleRate / HOP
}

/** Takes a stereo sound apart into overlapping spectra and puts it together again. */
export class SpectralFrames {
  private readonly window = Float64Array.from({ length: FRAME }, (_, i) => Math.sin((Math.PI * i) / FRAME))
  private readonly inputLeft = new Float64Array(FRAME)
  private readonly inputRight = new Float64Array(FRAME)
  private readonly outputLeft = new Float64Array(FRAME)
  private readonly outputRight = new Float64Array(FRAME)
  private readonly real = new Float64Array(FRAME)
  private readonly imag = new Float64Array(FRAME)
  private readonly power = new Float64Array(SPECTRUM_BINS)
  private readonly gains = new Float64Array(SPECTRUM_BINS)
  /** Where the next sample goes in the rings; the oldest one lies there. */
  private next = 0

  constructor(private readonly shape: ShapeSpectrum) {}

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      const at = this.next
      outLeft[i] = this.outputLeft[at]!
      outRight[i] = this.outputRight[at]!
      this.outputLeft[at] = 0
      this.outputRight[at] = 0
      this.inputLeft[at] = inLeft[i]!
      this.inputRight[at] = inRight[i]!
      this.next = (at + 1) % FRAME
      if (this.next % HOP === 0) this.processFrame()
    }
  }

  clear(): void {
    for (const ring of [this.inputLeft, this.inputRight, this.outputLeft, this.outputRight]) ring.fill(0)
  }

  /** Both channels go through one transform, as its real and its imaginary part. */
  private processFrame(): void {
    const { real, imag, power, gains, window } = this
    for (let i = 0; i < FRAME; i++) {
      const at = (this.next + i) % FRAME
      real[i] = this.inputLeft[at]! * window[i]!
      imag[i] = this.inputRight[at]! * window[i]!
    }
    fftInPlace(real, imag)
    for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
      const mirror = (FRAME - bin) % FRAME
      power[bin] = (squareOf(real[bin]!, imag[bin]!) + squareOf(real[mirror]!, imag[mirror]!)) / 2
    }
    this.shape(power, gains)
    for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
      const gain = gains[bin]!
      real[bin]! *= gain
      imag[bin]! *= gain
      const mirror = FRAME - bin
      if (mirror > bin && mirror < FRAME) {
        real[mirror]! *= gain
        imag[mirror]! *= gain
      }
    }
    fftInPlace(imag, real)
    for (let i = 0; i < FRAME; i++) {
      const at = (this.next + i) % FRAME
      const scale = window[i]! / (FRAME * OVERLAP_SUM)
      this.outputLeft[at]! += real[i]! * scale
      this.outputRight[at]! += imag[i]! * scale
    }
  }
}

function squareOf(real: number, imag: number): number {
  return real * real + imag * imag
}
