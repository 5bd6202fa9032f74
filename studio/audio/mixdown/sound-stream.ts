import type { AudioEqSettings } from '@/document/records'
import { isAudioEqAudible } from '@/document/values/audio-eq'
import { AudioEffectChain, EFFECT_BLOCK } from '../effects/effect-chain'
import { STRETCH_BLOCK, TimeStretcher } from '../effects/time-stretcher'
import { resample, resamplingReach } from '../resampling'
import { fillCurve } from './control-curve'
import type { AudioDecoderPool } from './decoder-pool'
import { Equaliser } from './equaliser'
import { MIX_RATE } from './mix-format'
import type { AudioSegment } from './sound-plan'
import { type FrameAtSample, heardEffects, keyedMixes, type SoundStage } from './sound-stage'

/** Of a sample. */
const ROUNDING = 1e-4

/** Fills both sides with the next samples of a sound, one call after another. */
export type SoundStream = (left: Float32Array, right: Float32Array) => Promise<void>

/**
 * A clip's source as it is played, at its own speed but for `pitch`, which also makes it faster.
 * `start` is the first sample, in source seconds from where the clip begins.
 */
export async function playedSource(
  segment: AudioSegment,
  pool: AudioDecoderPool,
  start: number,
  pitch: number,
): Promise<SoundStream> {
  const rate = await pool.sampleRateOf(segment)
  const step = (rate / MIX_RATE) * pitch
  // Backward the samples are counted down from the file's start, so that both ways go up.
  const startPosition = (start + (segment.isReversed ? -segment.source.end : segment.source.start)) * rate

  const read = async (first: number, left: Float32Array, right: Float32Array) => {
    if (!segment.isReversed) return pool.read(segment, first, left, right)
    await pool.read(segment, -first - left.length, left, right)
    left.reverse()
    right.reverse()
  }

  let taken = 0
  if (step === 1) {
    // Pieces of one sound that lie between two samples all go to the same side.
    const first = Math.round(startPosition - ROUNDING)
    return async (left, right) => {
      await read(first + taken, left, right)
      taken += left.length
    }
  }
  return async (left, right) => {
    const position = startPosition + taken * step
    const first = Math.floor(position) - resamplingReach(step)
    const count = Math.ceil(left.length * step) + 2 * resamplingReach(step) + 1
    const sourceLeft = new Float32Array(count)
    const sourceRight = new Float32Array(count)
    await read(first, sourceLeft, sourceRight)
    resample(sourceLeft, position - first, step, left)
    resample(sourceRight, position - first, step, right)
    taken += left.length
  }
}

/** The same sound at another pace and its own pitch. */
export function stretched(source: SoundStream, tempo: number): SoundStream {
  const stretcher = new TimeStretcher(tempo)
  const blockLeft = new Float32Array(STRETCH_BLOCK)
  const blockRight = new Float32Array(STRETCH_BLOCK)
  let used = STRETCH_BLOCK
  return async (left, right) => {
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

/** The sound through a clip's effects, in step with the source. */
export function withEffects(
  source: SoundStream,
  stage: SoundStage,
  frameAt: FrameAtSample,
  firstSample: number,
): SoundStream {
  const effects = heardEffects(stage.item)
  if (effects.length === 0) return source
  const chain = new AudioEffectChain(MIX_RATE, effects)
  chain.seek(Math.round((frameAt(firstSample) / stage.fps) * MIX_RATE))
  const mixes = keyedMixes(effects, stage)
  const values = effects.map(() => new Float32Array(EFFECT_BLOCK))
  const { latency } = chain
  let at = firstSample - latency

  const process = (left: Float32Array, right: Float32Array) => {
    for (let start = 0; start < left.length; start += EFFECT_BLOCK) {
      const end = Math.min(left.length, start + EFFECT_BLOCK)
      chain.process(left.subarray(start, end), right.subarray(start, end), end - start, (index) => {
        const mix = mixes[index]
        if (!mix) return undefined
        fillCurve(values[index]!, at, (sample) => mix(frameAt(sample)))
        return values[index]
      })
      at += end - start
    }
  }

  let isAhead = false
  return async (left, right) => {
    if (!isAhead) {
      isAhead = true
      const ahead = [new Float32Array(latency), new Float32Array(latency)] as const
      await source(...ahead)
      process(...ahead)
    }
    await source(left, right)
    process(left, right)
  }
}
