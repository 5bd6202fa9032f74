import type { AudioEqSettings } from '@/document/records'
import { isAudioEqAudible } from '@/document/values/audio-eq'
import { type AudioEffectChain, EFFECT_BLOCK, type StereoSound } from '../effects/effect-chain'
import { STRETCH_BLOCK, type TimeStretcher } from '../effects/time-stretcher'
import { resample, resampledPart } from '../resampling'
import { fillCurve } from './control-curve'
import { Equaliser } from './equaliser'
import { MIX_RATE } from './mix-format'
import { playedPosition } from './segment-time'
import type { AudioSegment } from './sound-plan'

/** Where the sounds of media are read from. */
export interface SoundFiles {
  sampleRateOf(segment: AudioSegment): Promise<number>
  /** Fills both sides from a sample of the medium on, which may lie before its start. */
  read(segment: AudioSegment, first: number, left: Float32Array, right: Float32Array): Promise<void>
}

/** Fills both sides with the next samples of a sound, one call after another. */
export type SoundStream = (left: Float32Array, right: Float32Array) => Promise<void>

/**
 * A clip's source as it is played, at its own speed but for `pitch`, which also makes it faster.
 * `start` is its first sample, as `playedSecondAt` counts them.
 */
export async function openPlayedSource(
  segment: AudioSegment,
  files: SoundFiles,
  start: number,
  pitch: number,
): Promise<SoundStream> {
  const rate = await files.sampleRateOf(segment)
  const step = (rate / MIX_RATE) * pitch
  // Backward it begins with the last sample before that second, one of the mix and not of a slower source.
  const turned = segment.isReversed ? rate / MIX_RATE - 1 : 0
  const startPosition = playedPosition(start, rate, step) + turned

  const read = async (first: number, left: Float32Array, right: Float32Array) => {
    if (!segment.isReversed) return files.read(segment, first, left, right)
    await files.read(segment, -first - left.length, left, right)
    left.reverse()
    right.reverse()
  }

  let taken = 0
  if (step === 1) {
    return async (left, right) => {
      await read(startPosition + taken, left, right)
      taken += left.length
    }
  }
  return async (left, right) => {
    const position = startPosition + taken * step
    const { first, length } = resampledPart(position, step, left.length)
    const source = [new Float32Array(length), new Float32Array(length)] as const
    await read(first, ...source)
    resample(source, position - first, step, [left, right])
    taken += left.length
  }
}

/** The same sound at another pace and its own pitch, from the first sample that the stretcher takes. */
export function stretched(source: SoundStream, stretcher: TimeStretcher): SoundStream {
  const blockLeft = new Float32Array(STRETCH_BLOCK)
  const blockRight = new Float32Array(STRETCH_BLOCK)
  let used = STRETCH_BLOCK
  const blocks: SoundStream = async (left, right) => {
    for (let at = 0; at < left.length; ) {
      if (used === STRETCH_BLOCK) {
        const inputLeft = new Float32Array(stretcher.missing)
        const inputRight = new Float32Array(stretcher.missing)
        await source(inputLeft, inputRight)
        stretcher.write(inputLeft, inputRight, 0, inputLeft.length)
        stretcher.read(blockLeft, blockRight)
        used = 0
      }
      const count = Math.min(STRETCH_BLOCK - used, left.length - at)
      left.set(blockLeft.subarray(used, used + count), at)
      right.set(blockRight.subarray(used, used + count), at)
      used += count
      at += count
    }
  }
  return withoutStart(blocks, stretcher.surplus)
}

/** The sound without its first samples, which only what comes later depends on. */
export function withoutStart(source: SoundStream, samples: number): SoundStream {
  let hasBegun = samples === 0
  return async (left, right) => {
    if (!hasBegun) await readSound(source, samples)
    hasBegun = true
    await source(left, right)
  }
}

/** The sound through the equalisers that it passes. */
export function equalised(source: SoundStream, stages: readonly AudioEqSettings[]): SoundStream {
  const audible = stages.filter(isAudioEqAudible)
  if (audible.length === 0) return source
  const equaliser = new Equaliser(audible, MIX_RATE)
  return async (left, right) => {
    await source(left, right)
    equaliser.process(left, right)
  }
}

/** The mix of an effect over the output samples; nothing where its own one holds. */
type MixOverTime = ((sample: number) => number) | undefined

/** The sound through effects, in step with the source; `sample` is the first one. */
export function withEffects(
  source: SoundStream,
  chain: AudioEffectChain,
  sample: number,
  begin: () => Promise<void>,
  mixesAt: (sample: number) => readonly MixOverTime[],
): SoundStream {
  const { latency } = chain
  const values: Float32Array[] = []
  let at = sample - latency

  const process = (left: Float32Array, right: Float32Array) => {
    for (let start = 0; start < left.length; start += EFFECT_BLOCK) {
      const end = Math.min(left.length, start + EFFECT_BLOCK)
      const mixes = mixesAt(at)
      chain.process(left.subarray(start, end), right.subarray(start, end), end - start, (index) => {
        const mix = mixes[index]
        if (!mix) return undefined
        values[index] ??= new Float32Array(EFFECT_BLOCK)
        fillCurve(values[index], at, mix)
        return values[index]
      })
      at += end - start
    }
  }

  let hasBegun = false
  return async (left, right) => {
    if (!hasBegun) {
      hasBegun = true
      await begin()
      process(...(await readSound(source, latency)))
    }
    await source(left, right)
    process(left, right)
  }
}

export async function readSound(source: SoundStream, length: number): Promise<StereoSound> {
  const sound = [new Float32Array(length), new Float32Array(length)] as const
  await source(...sound)
  return sound
}
