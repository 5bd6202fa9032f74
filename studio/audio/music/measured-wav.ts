import { makeWavHeader, wavSamples } from '@/base/wav'
import { LoudnessMeter } from '../loudness/loudness-meter'
import type { MeasuredWav } from '../records'

export function encodeMeasuredWav(channels: readonly Float32Array[], sampleRate: number): MeasuredWav {
  const writer = new MeasuredWavWriter(sampleRate, channels.length)
  writer.push(channels)
  return writer.finish()
}

/** Writes a sound that comes piece by piece, and hears how loud it plays. */
export class MeasuredWavWriter {
  private readonly parts: Blob[] = []
  private readonly meter: LoudnessMeter
  private frames = 0

  constructor(
    private readonly sampleRate: number,
    private readonly channelCount: number,
  ) {
    // A lone channel plays on both sides.
    this.meter = new LoudnessMeter(sampleRate, Math.max(2, channelCount), { truePeak: false })
  }

  push(channels: readonly Float32Array[]): void {
    // Each part leaves the memory at once: an hour has 690 MB.
    this.parts.push(new Blob([wavSamples(channels)]))
    this.meter.push(channels.length === 1 ? [channels[0]!, channels[0]!] : channels)
    this.frames += channels[0]!.length
  }

  finish(): MeasuredWav {
    const header = makeWavHeader(this.channelCount, this.frames, this.sampleRate)
    return { wav: new Blob([header, ...this.parts], { type: 'audio/wav' }), loudness: this.meter.summary() }
  }
}
