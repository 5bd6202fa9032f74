import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { firstOf } from '@/base/known-entries'
import { joinBlocks } from '../decode/storage-blocks'
import { AudioEffectChain, type RunUp } from '../effects/effect-chain'
import { LEARNING_SECONDS } from '../effects/noise-floor'
import { TimeStretcher } from '../effects/time-stretcher'
import { applyGainCurve, fillCurve } from './control-curve'
import { duckingGainAt, voicesFor } from './ducking'
import { MIX_RATE } from './mix-format'
import { frameToSample, pitchAndTempoOf, playedSecondAt, sourceSecondAt, stageFrameAt } from './segment-time'
import { lineEnd, lineStart, type SoundLine } from './sound-lines'
import type { AudioSegment, DuckingVoice } from './sound-plan'
import { applyStage, heardEffects, keyedMixes, type SoundStage } from './sound-stage'
import {
  equalised,
  openPlayedSource,
  readSound,
  type SoundFiles,
  type SoundStream,
  stretched,
  withEffects,
  withoutStart,
} from './sound-stream'

/** An equaliser has settled on a sound within this time. */
const EQUALISER_SAMPLES = 0.1 * MIX_RATE
const LESSON_SAMPLES = LEARNING_SECONDS * MIX_RATE

/** The output samples of a line; `end` lies behind them, where the next sound begins. */
export function lineSamples(line: SoundLine, fps: number): { start: number; end: number } {
  return { start: frameToSample(lineStart(line), fps), end: frameToSample(lineEnd(line), fps) }
}

/** Makes the samples of a line, the same for an export and for what playing needs beforehand. */
export class LineReader {
  private readonly stages: readonly SoundStage[]

  constructor(
    private readonly line: SoundLine,
    private readonly files: SoundFiles,
    private readonly fps: number,
  ) {
    this.stages = firstOf(line.pieces).stages
  }

  /** From an output sample on, as it goes into the mix. */
  open(voices: readonly DuckingVoice[], start = lineSamples(this.line, this.fps).start): SoundStream {
    const sound = this.behind(this.stages.length, start)
    if (voices.length === 0) return sound
    return this.throughPieces(sound, start, (piece) => {
      const lowering = voicesFor(piece, voices)
      if (lowering.length === 0) return () => {}
      const gainAt = (sample: number) => duckingGainAt(lowering, this.frameAt(sample))
      return (sample, left, right) => {
        applyGainCurve(left, sample, gainAt)
        applyGainCurve(right, sample, gainAt)
      }
    })
  }

  /**
   * What the effects of a stage hear before an output sample, to sound there as if they had run all along. While somebody
   * plays, the sample moves on as this takes time: the answer holds the one at which they can begin.
   */
  async readRunUp(
    stage: number,
    chain: AudioEffectChain,
    nextSample: () => number,
  ): Promise<RunUp & { sample: number }> {
    const memory = Math.round(chain.memorySeconds * MIX_RATE)
    const start = Math.max(this.firstSample, nextSample() - memory)
    const known = nextSample() - start
    const lesson = chain.learns && known < memory ? await this.readLesson(stage) : undefined
    if (known <= 0) return { lesson, sample: nextSample() }
    const sound = this.behind(stage, start)
    const first = await readSound(sound, known)
    const sample = nextSample()
    const missed = sample - start - known
    const heard = missed > 0 ? joinBlocks([first, await readSound(sound, missed)]) : first
    return { lesson, heard, mixes: this.mixesBefore(stage, sample - chain.latency, heard[0].length), sample }
  }

  /** The place of an output sample in a stage's clip, as if nobody had cut it. */
  clipSampleAt(index: number, sample: number): number {
    const stage = this.stages[index]!
    const frame = stageFrameAt(stage, this.frameAt(sample)) + (stage.item.ageAtStart ?? 0)
    return Math.round((frame / stage.fps) * MIX_RATE)
  }

  private get firstSample(): number {
    return frameToSample(firstOf(this.line.sources).startFrame, this.fps)
  }

  private frameAt(sample: number): number {
    return (sample * this.fps) / MIX_RATE
  }

  /** The sound from an output sample on, behind so many stages. */
  private behind(stages: number, sample: number): SoundStream {
    if (stages === 0) return this.openEqualised(sample)
    const index = stages - 1
    const sound = this.throughEffects(this.behind(index, sample), index, sample)
    return this.throughPieces(sound, sample, (piece) => {
      const stage = piece.stages[index]!
      const frameAt = (place: number) => stageFrameAt(stage, this.frameAt(place))
      return (place, left, right) => applyStage(stage, frameAt, place, left, right)
    })
  }

  private throughEffects(source: SoundStream, index: number, sample: number): SoundStream {
    const effects = heardEffects(this.stages[index]!.item)
    if (effects.length === 0) return source
    const chain = new AudioEffectChain(MIX_RATE, effects)
    const begin = async () => {
      const runUp = await this.readRunUp(index, chain, () => sample)
      runAtOnce(chain.listen(runUp, this.clipSampleAt(index, sample)))
    }
    const mixesAt = this.mixesOf(index)
    return withEffects(source, chain, sample, begin, (place) => mixesAt(place).value)
  }

  /** The keyed mixes of a stage's effects, over the output samples. */
  private mixesOf(index: number) {
    return this.byPiece((piece) => {
      const stage = piece.stages[index]!
      return keyedMixes(heardEffects(stage.item), stage).map(
        (mixAt) => mixAt && ((place: number) => mixAt(stageFrameAt(stage, this.frameAt(place)))),
      )
    })
  }

  /** The same for so many samples before one; nothing for effects without keys. */
  private mixesBefore(index: number, sample: number, length: number): RunUp['mixes'] {
    const effects = heardEffects(this.stages[index]!.item)
    const keyed = this.line.pieces.map(({ stages }) => keyedMixes(effects, stages[index]!))
    return effects.map(({ params: { mix = 1 } }, effect) => {
      if (!keyed.some((mixes) => mixes[effect])) return undefined
      const mixesAt = this.mixesOf(index)
      const values = new Float32Array(length)
      fillCurve(values, sample - length, (place) => mixesAt(place).value[effect]?.(place) ?? mix)
      return values
    })
  }

  /** An equaliser that began on running sound would click. */
  private openEqualised(sample: number): SoundStream {
    const before = Math.max(0, Math.min(EQUALISER_SAMPLES, sample - this.firstSample))
    const sound = equalised(this.openSources(sample - before), firstOf(this.line.pieces).audioEqStages)
    return withoutStart(sound, before)
  }

  /** All sources in their places. */
  private openSources(sample: number): SoundStream {
    const { sources } = this.line
    let playing: { sound: SoundStream; start: number; end: number }[] = []
    let next = 0
    let at = sample
    return async (left, right) => {
      const to = at + left.length
      left.fill(0)
      right.fill(0)
      for (; next < sources.length; next++) {
        const source = sources[next]!
        const start = Math.max(sample, frameToSample(source.startFrame, this.fps))
        if (start >= to) break
        // Effects hear a little of what follows the line.
        const isLast = source.endFrame === lineEnd(this.line)
        const end = isLast ? Number.POSITIVE_INFINITY : frameToSample(source.endFrame, this.fps)
        if (end > start) playing.push({ sound: await this.openSource(source, start), start, end })
      }
      for (const { sound, start, end } of playing) {
        const from = Math.max(at, start)
        const until = Math.min(to, end)
        if (playing.length === 1 && until - from === left.length) await sound(left, right)
        else {
          const part = await readSound(sound, until - from)
          addInto(left, part[0], from - at)
          addInto(right, part[1], from - at)
        }
      }
      at = to
      playing = playing.filter(({ end }) => end > at)
    }
  }

  private async openSource(source: AudioSegment, sample: number): Promise<SoundStream> {
    const { pitch, tempo } = pitchAndTempoOf(source)
    const open = (place: number, input = 0) => {
      const second = playedSecondAt(source, place, this.fps) + (input * pitch) / MIX_RATE
      return openPlayedSource(source, this.files, second, pitch)
    }
    let sound: SoundStream
    if (tempo === 1) sound = await open(sample)
    else {
      // Counted from where the source began, so that it sounds the same wherever one listens in.
      const start = frameToSample(source.startFrame, this.fps)
      const stretcher = new TimeStretcher(tempo, sample - start)
      sound = stretched(await open(start, stretcher.inputStart), stretcher)
    }
    if (source.fades.length === 0) return sound
    let at = sample
    return async (left, right) => {
      await sound(left, right)
      for (const stage of source.fades) {
        applyStage(stage, (place) => stageFrameAt(stage, this.frameAt(place)), at, left, right)
      }
      at += left.length
    }
  }

  /** A second of the first source around its start; backward, what lies before may not exist. */
  private async readLesson(stage: number): Promise<RunUp['lesson']> {
    const source = firstOf(this.line.sources)
    const before = source.isReversed ? 0 : sourceSecondAt(source, source.startFrame, this.fps) / source.speed
    const startFrame = source.startFrame - Math.min(LEARNING_SECONDS, before) * this.fps
    const sources = [{ ...source, startFrame, endFrame: lineEnd(this.line) }]
    const reader = new LineReader({ ...this.line, sources }, this.files, this.fps)
    return readSound(reader.behind(stage, frameToSample(startFrame, this.fps)), LESSON_SAMPLES)
  }

  private throughPieces(
    source: SoundStream,
    sample: number,
    processOf: (piece: AudioSegment) => (sample: number, left: Float32Array, right: Float32Array) => void,
  ): SoundStream {
    const processAt = this.byPiece(processOf)
    let at = sample
    return async (left, right) => {
      await source(left, right)
      for (let from = 0; from < left.length; ) {
        const { value: process, end } = processAt(at + from)
        const to = Math.min(left.length, end - at)
        process(at + from, left.subarray(from, to), right.subarray(from, to))
        from = to
      }
      at += left.length
    }
  }

  /** What belongs to the piece at a sample, and the sample at which the next one begins. Samples come in order. */
  private byPiece<Value>(
    makeValue: (piece: AudioSegment) => Value,
  ): (sample: number) => { value: Value; end: number } {
    const { pieces } = this.line
    const startOf = (index: number) =>
      index < pieces.length ? frameToSample(pieces[index]!.startFrame, this.fps) : Number.POSITIVE_INFINITY
    let index = 0
    let current = { value: makeValue(firstOf(pieces)), end: startOf(1) }
    return (sample) => {
      if (sample < current.end) return current
      while (startOf(index + 1) <= sample) index++
      current = { value: makeValue(pieces[index]!), end: startOf(index + 1) }
      return current
    }
  }
}

export function addInto(channel: Float32Array, samples: Float32Array, at: number): void {
  for (let i = 0; i < samples.length; i++) channel[at + i]! += samples[i]!
}
