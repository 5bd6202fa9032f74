import { readSoundBlocks, type SoundBlock } from '../decode/sound-blocks'
import type { SoundTrack } from '../decode/sound-track'
import { downmixChannels } from '../mixdown/downmix'

/** A stretch of existing music and where it is heard; seconds. */
export interface LoopSegment {
  sourceStart: number
  sourceEnd: number
  outputStart: number
}

const FADE_SECONDS = 0.02

/**
 * Lays stretches of a sound end to end, a few seconds at a time. Each begins a little early and takes over from the one
 * before, so that no click is heard at the seam. All have as many channels as the first block.
 */
export async function* joinStretches(
  track: SoundTrack,
  segments: readonly LoopSegment[],
  seconds: number,
): AsyncGenerator<SoundBlock> {
  let sampleRate = 0
  let laidFrames = 0
  /** The end of what was laid, into which the next stretch may fade. */
  let held: Float32Array<ArrayBuffer>[] = []
  for (const [index, { sourceStart, outputStart }] of segments.entries()) {
    const end = segments[index + 1]?.outputStart ?? seconds
    const lead = index > 0 ? Math.min(FADE_SECONDS, sourceStart) : 0
    let fade = lead
    for await (const block of readSoundBlocks(track, sourceStart - lead, sourceStart + end - outputStart)) {
      sampleRate ||= block.sampleRate
      if (held.length === 0) held = block.channels.map(() => new Float32Array(0))
      const overlap = Math.min(Math.round(fade * sampleRate), held[0]!.length)
      fade = 0
      laidFrames -= overlap
      const wanted = Math.round(end * sampleRate) - laidFrames
      const next = downmixChannels(block.channels, held.length).map((samples) => samples.subarray(0, wanted))
      laidFrames += next[0]!.length
      const joined = held.map((samples, channel) => fadeOver(samples, next[channel]!, overlap))
      const kept = Math.max(0, joined[0]!.length - Math.round(FADE_SECONDS * sampleRate))
      held = joined.map((samples) => samples.slice(kept))
      yield { sampleRate, channels: joined.map((samples) => samples.subarray(0, kept)) }
    }
  }
  const silence = new Float32Array(Math.max(0, Math.round(seconds * sampleRate) - laidFrames))
  yield { sampleRate, channels: held.map((samples) => fadeOver(samples, silence, 0)) }
}

/** Both end to end, but for the frames in which the second takes over from the first. */
function fadeOver(first: Float32Array, second: Float32Array, overlap: number): Float32Array<ArrayBuffer> {
  const start = first.length - overlap
  const joined = new Float32Array(start + second.length)
  joined.set(second, start)
  joined.set(first.subarray(0, start))
  for (let i = 0; i < overlap; i++) {
    const turn = (i / overlap) * (Math.PI / 2)
    joined[start + i] = first[start + i]! * Math.cos(turn) + second[i]! * Math.sin(turn)
  }
  return joined
}
