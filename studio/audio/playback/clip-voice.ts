import { firstOf, lastOf } from '@/base/known-entries'
import { AudioEffectChain } from '../effects/effect-chain'
import { EFFECT_MIX_PARAMETERS } from '../effects/effects-worklet-messages'
import { MIX_RATE } from '../mixdown/mix-format'
import type { AudioSegment, DuckingVoice } from '../mixdown/sound-plan'
import { heardEffects, keyedMixes } from '../mixdown/sound-stage'
import { ClipGraph } from './clip-graph'
import { PlannedParam } from './planned-param'
import { duckingGain, sourceSecondAt, stageFrameAt, stageGains } from './segment-sound'
import {
  ForwardFeed,
  LEAD_SECONDS,
  ReverseFeed,
  type SoundFeed,
  type SourcePlace,
  type SourceWindow,
  StretchFeed,
} from './sound-feeds'
import { frameAtTime, type Transport, timeOfFrame } from './transport'

/** Decoded sound of a segment's medium around a time; rejects where there is none. */
export type LoadWindow = (
  segment: AudioSegment,
  targetTimeSeconds: number,
  minReadySeconds: number,
) => Promise<{ buffer: AudioBuffer; startTime: number; isComplete: boolean }>

/** Gains lie on lines between points at this distance. */
const GAIN_STEP_SECONDS = 0.01
const FADE_SECONDS = 0.005
const CLOSING_MS = 50
/** Seconds of playing that a window is to last. */
const FIRST_WINDOW_SECONDS = 2
const NEXT_WINDOW_SECONDS = 6
/** Of the source. */
const SHORTEST_WINDOW_SECONDS = 1
/** The outermost samples of a window lack their neighbours; the next window holds them too. */
const WINDOW_EDGE_SECONDS = 0.02
/** A window that ends earlier than this before its wanted end holds the end of the sound. */
const WINDOW_SLACK_SECONDS = 0.1
/** Less than a sample. */
const ROUNDING = 1e-5
/** What is due a rounding after its sample would sound from the next one on. */
const EARLY_SECONDS = 1e-9

interface Stage {
  graph: ClipGraph
  gains: readonly [left: PlannedParam, right: PlannedParam]
  /** Of the effects, by their place in the list. */
  mixes: PlannedParam[]
  /** Seconds from this stage's effects and from its gains to the end of the row. */
  effectsLag: number
  lag: number
}

/** One clip that sounds, planned so far ahead of the context's time that it never waits for the page. */
export class ClipVoice {
  /** The context's second after which it is not heard any more. */
  readonly endTime: number
  private readonly startTime: number
  private readonly context: BaseAudioContext
  /** In the order in which the sound passes them: the clip's, then those of the compound clips around it. */
  private readonly stages: Stage[] = []
  private readonly lag: number
  private readonly feed: SoundFeed
  private readonly isForward: boolean
  /** Source seconds that pass in a second. */
  private readonly pace: number
  private readonly exitSecond: number
  private place: SourcePlace
  private window: SourceWindow | null = null
  private until = 0
  private filling: Promise<void> | null = null
  private gainsUntil: number
  private isOpen = false
  private isOver = false
  private isEnded = false

  constructor(
    public segment: AudioSegment,
    private voices: readonly DuckingVoice[],
    private readonly transport: Transport,
    destination: AudioNode,
    private readonly loadWindow: LoadWindow,
    private liveGain: number,
  ) {
    this.context = destination.context
    const { rate, fps, frame } = transport
    const { startFrame, endFrame, speed, isReversed } = segment
    const [entry, exit] =
      rate > 0 ? [Math.max(startFrame, frame), endFrame] : [Math.min(endFrame, frame), startFrame]
    this.startTime = onSample(timeOfFrame(transport, entry)) - EARLY_SECONDS
    this.endTime = onSample(timeOfFrame(transport, exit)) - EARLY_SECONDS
    this.gainsUntil = this.startTime
    this.isForward = isReversed === rate < 0
    this.pace = speed * Math.abs(rate)
    // Rounded once, together with the time, so that the next piece of a sound goes on at the very next sample.
    const secondAt = (time: number) => onSample(sourceSecondAt(segment, frameAtTime(transport, time), fps))

    let lag = 0
    let next = destination
    for (const { item } of [...segment.stages].reverse()) {
      const graph = new ClipGraph(next)
      if (next !== destination) graph.outputGainNode.gain.value = 1
      const [left, right] = graph.stereoParams
      const gains = [new PlannedParam(left), new PlannedParam(right)] as const
      const effectsLag = lag + new AudioEffectChain(MIX_RATE, heardEffects(item)).latency / MIX_RATE
      this.stages.unshift({ graph, gains, mixes: [], effectsLag, lag })
      lag = effectsLag
      next = graph.sourceInputNode
    }
    this.lag = lag
    firstOf(this.stages).graph.setEqStages(segment.audioEqStages)
    this.feed = this.createFeed(next)
    const { overrun = 0 } = this.feed
    this.exitSecond = Math.max(0, secondAt(this.endTime) + (this.isForward ? overrun : -overrun))
    this.place = { second: secondAt(this.startTime), time: this.startTime - lag }
  }

  /** Settles once everything is planned up to a time of the context. */
  async fill(until: number): Promise<void> {
    this.until = Math.max(this.until, until)
    await Promise.all(this.stages.map((_, index) => this.applyEffects(index)))
    if (this.isEnded) return
    this.planGains()
    this.filling ??= this.fillSound().finally(() => {
      this.filling = null
    })
    await this.filling
  }

  /** The clip as it was edited, with the same source at the same place. Fill it afterwards. */
  update(segment: AudioSegment, voices: readonly DuckingVoice[]): void {
    this.segment = segment
    this.voices = voices
    firstOf(this.stages).graph.setEqStages(segment.audioEqStages)
    const now = this.context.currentTime
    for (const { gains, mixes } of this.stages) {
      for (const param of [...gains, ...mixes]) param.restart(now)
    }
    this.gainsUntil = Math.max(this.startTime, now + this.lag + GAIN_STEP_SECONDS)
  }

  setLiveGain(gain: number): void {
    if (gain === this.liveGain) return
    this.liveGain = gain
    if (!this.isOpen) return
    const now = Math.max(this.context.currentTime, this.startTime)
    this.planGate(now, this.gate.value)
  }

  end(): void {
    if (this.isEnded) return
    this.isEnded = true
    const now = this.context.currentTime
    const { value } = this.gate
    this.gate.cancelScheduledValues(now)
    this.gate.setValueAtTime(value, now)
    this.gate.linearRampToValueAtTime(0, now + FADE_SECONDS)
    setTimeout(() => {
      this.feed.stop()
      for (const { graph } of this.stages) graph.dispose()
    }, CLOSING_MS)
  }

  private get gate(): AudioParam {
    return lastOf(this.stages).graph.outputGainNode.gain
  }

  /** Opens from a value on; the clip's end is always sharp. */
  private planGate(time: number, from: number): void {
    this.gate.cancelScheduledValues(time)
    this.gate.setValueAtTime(from, time)
    if (from !== this.liveGain) this.gate.linearRampToValueAtTime(this.liveGain, time + FADE_SECONDS)
    this.gate.setValueAtTime(0, Math.max(this.endTime, time + FADE_SECONDS))
  }

  private createFeed(destination: AudioNode): SoundFeed {
    const { speed, pitchShiftSemitones } = this.segment
    const pitch = 2 ** (pitchShiftSemitones / 12)
    if (speed === pitch) {
      return this.isForward
        ? new ForwardFeed(destination, this.pace)
        : new ReverseFeed(destination, this.pace)
    }
    const settings = { tempo: speed / pitch, rate: pitch * Math.abs(this.transport.rate) }
    return new StretchFeed(destination, this.isForward ? this.pace : -this.pace, settings)
  }

  private async fillSound(): Promise<void> {
    await this.feed.prepare?.()
    while (!this.isOver && !this.isEnded && this.place.time < this.until) {
      const window = await this.windowAtPlace()
      if (this.isEnded) return
      if (!window) continue
      if (!this.isOpen) {
        this.isOpen = true
        const time = Math.max(this.startTime, this.context.currentTime + LEAD_SECONDS + this.lag)
        const isWhole = time === this.startTime && this.startTime > this.transport.time
        this.planGate(time, isWhole ? this.liveGain : 0)
      }
      this.place = this.feed.plan(window, this.place, this.until)
      const rest = this.isForward ? window.end - this.place.second : this.place.second - window.start
      if (rest > ROUNDING) continue
      this.window = null
      this.isOver = window.isLast
    }
  }

  /** The decoded sound that goes on at the place. Null after a silent stretch was passed over. */
  private async windowAtPlace(): Promise<SourceWindow | null> {
    const { isForward, exitSecond } = this
    if (this.window) return this.window
    if (this.place.second < 0) this.passSilence(0)
    const { second } = this.place
    if ((isForward ? exitSecond - second : second - exitSecond) <= ROUNDING) {
      this.isOver = true
      return null
    }
    const played = this.isOpen ? NEXT_WINDOW_SECONDS : FIRST_WINDOW_SECONDS
    const length = Math.max(SHORTEST_WINDOW_SECONDS, this.pace * played)
    const target = isForward ? second : Math.max(exitSecond, second - length)
    const wanted = (isForward ? length : second - target) + 2 * WINDOW_EDGE_SECONDS
    const loaded = await this.loadWindow(this.segment, target, wanted).catch(() => null)
    if (!loaded) {
      // Clips may be longer than their sound; backward it begins later.
      if (isForward || target <= exitSecond) this.isOver = true
      else this.passSilence(target)
      return null
    }
    const { buffer, startTime: bufferStart } = loaded
    const bufferEnd = bufferStart + buffer.duration
    const endsHere = loaded.isComplete || bufferEnd < target + wanted - WINDOW_SLACK_SECONDS
    if (isForward) {
      const soundEnd = endsHere ? bufferEnd : bufferEnd - WINDOW_EDGE_SECONDS
      const end = Math.min(exitSecond, soundEnd)
      if (second < bufferStart) this.passSilence(Math.min(end, bufferStart))
      this.window = { buffer, bufferStart, start: bufferStart, end, isLast: endsHere || end === exitSecond }
    } else {
      if (second > bufferEnd) this.passSilence(Math.max(target, bufferEnd))
      const start = Math.max(target, bufferStart)
      const isLast = start === exitSecond || bufferStart > target
      this.window = { buffer, bufferStart, start, end: bufferEnd, isLast }
    }
    return this.window
  }

  private passSilence(second: number): void {
    const seconds = Math.abs(second - this.place.second)
    this.place = { second, time: this.place.time + seconds / this.pace }
  }

  private async applyEffects(index: number): Promise<void> {
    const stage = this.segment.stages[index]!
    const row = this.stages[index]!
    await row.graph.setEffects(heardEffects(stage.item))
    const params = EFFECT_MIX_PARAMETERS.flatMap((name) => row.graph.effectParam(name) ?? [])
    if (params[0] === row.mixes[0]?.param) return
    row.mixes = params.map((param) => new PlannedParam(param))
    const heardTime = this.context.currentTime + row.effectsLag
    const frame = stageFrameAt(stage, frameAtTime(this.transport, heardTime))
    row.graph.tellEffects({ type: 'seek', clipSample: Math.round((frame / stage.fps) * MIX_RATE) })
  }

  private planGains(): void {
    const { stages } = this.segment
    const mixesOf = stages.map((stage) => keyedMixes(heardEffects(stage.item), stage))
    const end = Math.min(this.until, this.endTime)
    for (; this.gainsUntil <= end; this.gainsUntil = this.nextGainTime()) {
      const frame = frameAtTime(this.transport, this.gainsUntil)
      this.stages.forEach(({ gains, mixes, lag }, index) => {
        const stageFrame = stageFrameAt(stages[index]!, frame)
        const sides = stageGains(stages[index]!, stageFrame)
        const ducked = index === stages.length - 1 ? duckingGain(this.voices, frame) : 1
        gains.forEach((param, side) => {
          param.addPoint(this.gainsUntil - lag, sides[side]! * ducked)
        })
        mixesOf[index]!.forEach((mixAt, effect) => {
          if (mixAt) mixes[effect]?.addPoint(this.gainsUntil - lag, mixAt(stageFrame))
        })
      })
    }
  }

  /** Short fades cross pieces of one sound over, so the last step is exactly that before the end. */
  private nextGainTime(): number {
    const next = this.gainsUntil + GAIN_STEP_SECONDS
    const lastStep = this.endTime - GAIN_STEP_SECONDS
    if (this.gainsUntil < lastStep) return Math.min(next, lastStep)
    return this.gainsUntil < this.endTime ? this.endTime : next
  }
}

function onSample(seconds: number): number {
  return Math.round(seconds * MIX_RATE) / MIX_RATE
}
