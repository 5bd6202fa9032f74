import { makeWavHeader, wavSamples } from '@/base/wav'
import { PlayedLoudness } from '../loudness/loudness-meter'
import type { MeasuredWav } from '../records'

export function encodeMeasuredWav(channels: readonly Float32Array[], sampleRate: number): MeasuredWav {
  const writer = new MeasuredWavWriter(sampleRate, channels.length)
  writer.push(channels)
  return writer.finish()
}

/** Writes a sound that comes piece by piece, and hears how loud it plays. */
export class MeasuredWavWriter {
  private readonly parts: Blob[] = []
  private readonly meter: PlayedLoudness
  private frames = 0

  constructor(
    private readonly sampleRate: number,
    private readonly channelCount: number,
  ) {
    this.meter = new PlayedLoudness(sampleRate, channelCount)
  }

  push(channels: readonly Float32Array[]): void {
    // Each part leaves the memory at once: an hour has 690 MB.
    this.parts.push(new Blob([wavSamples(channels)]))
    this.meter.push(channels)
    this.frames += channels[0]!.length
  }

  finish(): MeasuredWav {
    const header = makeWavHeader(this.channelCount, this.frames, this.sampleRate)
    return { wav: new Blob([header, ...this.parts], { type: 'audio/wav' }), loudness: this.meter.summary() }
  }
}
