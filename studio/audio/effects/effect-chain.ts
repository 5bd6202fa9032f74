import type { AudioEffectStage } from '@/document/records'
import { createEffectProcessor } from './create-effect-processor'
import { DelayLine } from './delay-line'
import type { AudioEffectProcessor } from './processor'

/** Samples that a worklet processes at once; the offline runner takes the same blocks. */
export const EFFECT_BLOCK = 128

/** The mix of a stage for one block: a number, one value a sample, or nothing for the configured one. */
export type MixOfStage = (stageIndex: number) => number | Float32Array | undefined

/** No effect is given more sound from before the place where it starts. */
const LONGEST_MEMORY_SECONDS = 4

export type StereoSound = readonly [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]

/** What a chain hears before its first sample. */
export interface RunUp {
  /** Teaches it the noise, and leaves no echo. */
  lesson?: StereoSound
  /** What was heard right before. */
  heard?: StereoSound
  /** The keyed mix of each stage meanwhile; nothing where the configured one held. */
  mixes?: readonly (Float32Array | undefined)[]
}

interface RunningStage extends Pick<AudioEffectStage, 'id' | 'type' | 'params'> {
  processor: AudioEffectProcessor
  /** Holds the dry sound back until the wet one has come; null without latency. */
  dryDelay: [left: DelayLine, right: DelayLine] | null
  mix: number
}

/** A clip's audio effects in order, the same live and in an export. */
export class AudioEffectChain {
  private stages: RunningStage[] = []
  private wetLeft = new Float32Array(EFFECT_BLOCK)
  private wetRight = new Float32Array(EFFECT_BLOCK)

  constructor(
    readonly sampleRate: number,
    stages: readonly AudioEffectStage[] = [],
  ) {
    this.configure(stages)
  }

  /** Samples by which the output lags the input. */
  get latency(): number {
    return this.stages.reduce((sum, stage) => sum + stage.processor.latency, 0)
  }

  get memorySeconds(): number {
    return Math.min(
      LONGEST_MEMORY_SECONDS,
      Math.max(0, ...this.stages.map(({ processor }) => processor.memorySeconds)),
    )
  }

  /** It works better once it has heard some of the sound. */
  get learns(): boolean {
    return this.stages.some(({ processor }) => processor.forgetSound)
  }

  /** A stage that keeps its id and type goes on sounding. */
  configure(stages: readonly AudioEffectStage[]): void {
    const previous = this.stages
    this.stages = stages.map((settings) => {
      const kept = previous.find((stage) => stage.id === settings.id && stage.type === settings.type)
      return configured(kept ?? createStage(settings, this.sampleRate), settings)
    })
  }

  /** Keeps what the sound so far taught the effects, and drops the rest of it. */
  forgetSound(): void {
    this.stages = this.stages.map((stage) => {
      stage.processor.forgetSound?.()
      return stage.processor.forgetSound ? stage : configured(createStage(stage, this.sampleRate), stage)
    })
  }

  /** Tells effects with a clock at which sample of the clip the next one lies. */
  seek(clipSample: number): void {
    for (const { processor } of this.stages) {
      if (processor.position !== undefined) processor.position = clipSample
    }
  }

  /** Takes in what came before the sample of the clip at which it begins, a block at a time. */
  *listen({ lesson, heard, mixes }: RunUp, clipSample: number): Generator<void, void> {
    if (lesson) {
      yield* this.processInBlocks(lesson)
      this.forgetSound()
    }
    this.seek(clipSample - (heard?.[0].length ?? 0))
    if (heard) yield* this.processInBlocks(heard, mixes)
  }

  private *processInBlocks([left, right]: StereoSound, mixes: RunUp['mixes'] = []): Generator<void, void> {
    for (let start = 0; start < left.length; start += EFFECT_BLOCK) {
      const end = Math.min(left.length, start + EFFECT_BLOCK)
      this.process(left.subarray(start, end), right.subarray(start, end), end - start, (stage) =>
        mixes[stage]?.subarray(start, end),
      )
      yield
    }
  }

  /** Works in place. */
  process(left: Float32Array, right: Float32Array, count = left.length, mixFor?: MixOfStage): void {
    if (count > this.wetLeft.length) {
      this.wetLeft = new Float32Array(count)
      this.wetRight = new Float32Array(count)
    }
    for (let index = 0; index < this.stages.length; index++) {
      const stage = this.stages[index]!
      stage.processor.run(left, right, this.wetLeft, this.wetRight, count)
      const mix = mixFor?.(index) ?? stage.mix
      blend(left, this.wetLeft, count, mix, stage.dryDelay?.[0], stage.processor.latency)
      blend(right, this.wetRight, count, mix, stage.dryDelay?.[1], stage.processor.latency)
    }
  }
}

/** Runs a whole sound through the effects, as live, with their latency taken out. */
export function runAudioEffectChainOffline(
  channels: readonly Float32Array[],
  sampleRate: number,
  stages: readonly AudioEffectStage[],
  mixFor?: (stageIndex: number, start: number, count: number) => number | Float32Array | undefined,
  startSample = 0,
): Float32Array[] {
  const [first, second = first] = channels
  if (!first || !second || stages.length === 0) return [...channels]
  const chain = new AudioEffectChain(sampleRate, stages)
  chain.seek(startSample)
  const { latency } = chain
  const left = new Float32Array(first.length + latency)
  const right = new Float32Array(first.length + latency)
  left.set(first)
  right.set(second)
  for (let start = 0; start < left.length; start += EFFECT_BLOCK) {
    const count = Math.min(EFFECT_BLOCK, left.length - start)
    const end = start + count
    chain.process(left.subarray(start, end), right.subarray(start, end), count, (stage) =>
      mixFor?.(stage, start, count),
    )
  }
  return [left.slice(latency), right.slice(latency)]
}

function configured(stage: RunningStage, { params }: Pick<AudioEffectStage, 'params'>): RunningStage {
  stage.processor.configure(params)
  return Object.assign(stage, { params, mix: params.mix ?? 1 })
}

function createStage(
  { id, type, params }: Pick<AudioEffectStage, 'id' | 'type' | 'params'>,
  sampleRate: number,
): RunningStage {
  const processor = createEffectProcessor(type, sampleRate)
  const size = processor.latency + 1
  const dryDelay: RunningStage['dryDelay'] =
    processor.latency > 0 ? [new DelayLine(size), new DelayLine(size)] : null
  return { id, type, params, processor, dryDelay, mix: 1 }
}

function blend(
  samples: Float32Array,
  wet: Float32Array,
  count: number,
  mix: number | Float32Array,
  dryDelay: DelayLine | undefined,
  latency: number,
): void {
  const constantMix = typeof mix === 'number' ? mix : 0
  const mixes = typeof mix === 'number' ? null : mix
  for (let i = 0; i < count; i++) {
    let dry = samples[i]!
    if (dryDelay) {
      dryDelay.push(dry)
      dry = dryDelay.read(latency + 1)
    }
    samples[i] = dry + (wet[i]! - dry) * (mixes ? mixes[i]! : constantMix)
  }
}
