/*
 * Measures loudness and clipping for several stretches of one sound in a single pass over its
 * decoded blocks. A running count of the samples already heard turns each stretch's seconds into
 * indexes of the current block, and the part that overlaps goes to that stretch's own meter.
 * Results keep the order of the stretches, with nulls for one that no block reached.
 */
import { ClippingMeter } from '@/audio/analysis/clipping'
import type { SoundBlock } from '@/audio/decode/sound-blocks'
import { LoudnessMeter } from '@/audio/loudness/loudness-meter'
import { firstOf } from '@/base/known-entries'
import type { SourceRange } from '@/storage/records'

export interface ShotSound {
  /** LUFS; the level of a stretch that is too short for them. Null in silence. */
  loudness: number | null
  /** Share of the samples; null without any. */
  clipped: number | null
}

/** How loud each shot of a film is, heard in one go. */
export async function measureShotSounds(
  blocks: AsyncIterable<SoundBlock>,
  shots: readonly SourceRange[],
): Promise<ShotSound[]> {
  const meters = shots.map((): ShotMeter | null => null)
  let heard = 0
  for await (const { channels, sampleRate } of blocks) {
    const { length } = firstOf(channels)
    for (const [index, { start, end }] of shots.entries()) {
      // At 16000 Hz with 16000 samples heard, a shot from 1.5 to 3 s takes indexes 8000 up to
      // 16000 of a block that long, and the rest from the next.
      const from = Math.max(0, Math.floor(start * sampleRate) - heard)
      const to = Math.min(length, Math.ceil(end * sampleRate) - heard)
      if (from >= to) continue
      // Made at the first overlap, so a meter has samples by the time its result is read and the
      // division by the count holds.
      meters[index] ??= new ShotMeter(sampleRate, channels.length)
      meters[index].push(channels.map((samples) => samples.subarray(from, to)))
    }
    heard += length
  }
  return meters.map((meter) => meter?.result() ?? { loudness: null, clipped: null })
}

/** Takes one sound piece by piece. */
class ShotMeter {
  private readonly loudness: LoudnessMeter
  private energy = 0
  private count = 0
  private readonly clipping = new ClippingMeter()

  constructor(
    sampleRate: number,
    private readonly channelCount: number,
  ) {
    this.loudness = new LoudnessMeter(sampleRate, channelCount, { truePeak: false })
  }

  push(piece: readonly Float32Array[]): void {
    const first = firstOf(piece)
    // The channel count is fixed by the first block; a later block with fewer repeats its first
    // channel.
    const channels = Array.from({ length: this.channelCount }, (_, channel) => piece[channel] ?? first)
    this.loudness.push(channels)
    for (const samples of channels) {
      this.energy += samples.reduce((energy, sample) => energy + sample * sample, 0)
    }
    this.count += first.length
    this.clipping.push(first)
  }

  result(): ShotSound {
    const power = this.energy / (this.count * this.channelCount)
    return {
      loudness: this.loudness.integrated() ?? (power > 0 ? 10 * Math.log10(power) : null),
      clipped: this.clipping.result().share,
    }
  }
}
