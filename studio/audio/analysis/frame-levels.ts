import { SILENCE_DB } from '@/animation/values/audio-envelopes'
import type { SoundPiece } from '../decode/sound-track'
import { audioBandBiquad, type Biquad, type SoundBand } from '../effects/biquad'
import { decibelsToGain } from '../gains'
import { downmixChannels } from '../mixdown/downmix'

/** The level of each frame of a sound in dB, as the mean power of its sides; a tone at full scale has −3 dB. */
export async function measureFrameLevels(
  pieces: AsyncIterable<SoundPiece>,
  band: SoundBand | 'full',
  fps: number,
): Promise<Float32Array> {
  const energy: number[] = []
  let samplesAFrame = 1
  let filter: Biquad | null = null
  for await (const { time, sampleRate, channels } of pieces) {
    const sides = downmixChannels(channels, Math.min(2, channels.length))
    const first = Math.round(time * sampleRate)
    samplesAFrame = sampleRate / fps
    if (band !== 'full') filter ??= audioBandBiquad(band, sampleRate)
    for (const [side, samples] of sides.entries()) {
      for (let i = 0; i < samples.length; i++) {
        const sample = filter ? filter.step(side as 0 | 1, samples[i]!) : samples[i]!
        const frame = Math.floor((first + i) / samplesAFrame)
        energy[frame] = (energy[frame] ?? 0) + (sample * sample) / sides.length
      }
    }
  }
  return Float32Array.from(energy, (sum = 0) => powerToDecibels(sum / samplesAFrame))
}

/** Adds a sound to a mix that is kept as power: sounds that have nothing to do with each other add up so. */
export function addFramePower(power: Float64Array, levels: Float32Array, gain: number): void {
  for (let frame = 0; frame < power.length; frame++) {
    const level = levels[frame] ?? SILENCE_DB
    if (level > SILENCE_DB) power[frame]! += gain ** 2 * 10 ** (level / 10)
  }
}

/** Follows rising levels within the attack and falling ones within the release, in seconds. */
export function smoothFrameLevels(
  levels: Float32Array,
  attack: number,
  release: number,
  fps: number,
): Float32Array {
  const keptShare = (seconds: number) => (seconds > 0 ? Math.exp(-1 / (seconds * fps)) : 0)
  const [rising, falling] = [keptShare(attack), keptShare(release)]
  let amplitude = 0
  return levels.map((level) => {
    const target = level > SILENCE_DB ? decibelsToGain(level) : 0
    amplitude = target + (amplitude - target) * (target > amplitude ? rising : falling)
    return powerToDecibels(amplitude * amplitude)
  })
}

export function powerToDecibels(power: number): number {
  return Math.max(SILENCE_DB, 10 * Math.log10(power))
}
