import { MIX_RATE } from '../mixdown/mix-format'
import {
  frameToSample,
  pitchAndTempoOf,
  playedPosition,
  sourceSecondAt,
  stageFrameAt,
} from '../mixdown/segment-time'
import { isSameSound } from '../mixdown/sound-lines'
import type { AudioSegment } from '../mixdown/sound-plan'
import { stageGains } from '../mixdown/sound-stage'
import { nextGainTime, PlannedParam } from './planned-param'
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
const FADE_SECONDS = 0.005
const CLOSING_MS = 50

/** The seconds of source that a sound is first asked for when it begins to play at one. */
export function firstWindow(
  second: number,
  pace: number,
  isForward: boolean,
): { start: number; length: number } {
  const length = windowLength(pace, FIRST_WINDOW_SECONDS)
  return {
    start: isForward ? second : Math.max(0, second - length),
    length: length + 2 * WINDOW_EDGE_SECONDS,
  }
}

/** The context's second at which a frame is heard, on a sample. */
export function soundTimeOf(transport: Transport, frame: number): number {
  return onSample(timeOfFrame(transport, frame)) - EARLY_SECONDS
}

/** Feeds one stretch of source into a line, planned so far ahead that it never waits for the page. */
export class SourcePlayer {
  private readonly startTime: number
  private endTime = 0
  private readonly gate: GainNode
  private readonly fade: PlannedParam
  private readonly feed: SoundFeed
  private readonly isForward: boolean
  /** Source seconds that pass in a second. */
  private readonly pace: number
  private exitSecond = 0
  private place: SourcePlace
  private window: SourceWindow | null = null
  private until = 0
  private fadesUntil: number
  private filling: Promise<void> | null = null
  private hasSound = false
  private isOver = false
  private isStopped = false

  constructor(
    private source: AudioSegment,
    /** Where the source began to sound, which may be before what is heard of it. */
    originFrame: number,
    private readonly transport: Transport,
    /** Seconds from here to what is heard. */
    private readonly lag: number,
    destination: AudioNode,
    private readonly loadWindow: LoadWindow,
    /** Called once there is something to play. */
    private readonly onSound: () => void,
  ) {
    this.startTime = this.startTimeOf(source)
    this.fadesUntil = this.startTime
    this.isForward = source.isReversed === transport.rate < 0
    this.pace = source.speed * Math.abs(transport.rate)
    this.gate = new GainNode(destination.context, { gain: 0 })
    this.gate.connect(destination)
    this.fade = new PlannedParam(this.gate.gain)
    this.feed = this.createFeed(originFrame)
    const { runUp = 0 } = this.feed
    this.place = {
      second: this.secondAt(this.startTime) + (this.isForward ? -runUp : runUp),
      time: this.startTime - lag - runUp / this.pace,
    }
    this.setEnd()
  }

  /** Whether it is over at a time of the context. */
  hasEnded(time: number): boolean {
    return this.endTime < time
  }

  async fill(until: number): Promise<void> {
    this.until = Math.max(this.until, until)
    if (this.hasSound) this.planFades()
    this.filling ??= this.fillSound().finally(() => {
      this.filling = null
    })
    await this.filling
  }

  /** Goes on as a stretch of an edited line; false when that one sounds otherwise. */
  follow(source: AudioSegment): boolean {
    const { transport, endTime, lag } = this
    const { currentTime } = this.context
    const now = Math.max(this.startTime, currentTime + lag)
    const frame = frameAtTime(transport, now)
    const isAtPlace = Math.max(this.startTimeOf(source), currentTime + lag) === now
    if (!isAtPlace || !isSameSound(this.source, source, frame, transport.fps)) return false
    const nextEnd = this.endTimeOf(source)
    // What stretches a sound has had its end already.
    if (nextEnd <= now || (this.isOver && nextEnd > endTime && this.feed.overrun)) return false
    this.source = source
    if (nextEnd === endTime) return true
    this.setEnd()
    this.window = null
    this.isOver = false
    if (!this.hasSound) return true
    this.fade.restart(currentTime)
    if (now === this.startTime) this.fade.addPoint(now - lag, 0)
    this.fadesUntil = now
    this.planFades()
    return true
  }

  stop(): void {
    if (this.isStopped) return
    this.isStopped = true
    const { currentTime } = this.context
    this.fade.restart(currentTime)
    this.fade.addPoint(currentTime + FADE_SECONDS, 0)
    setTimeout(() => {
      this.feed.stop()
      this.gate.disconnect()
    }, CLOSING_MS)
  }

  private get context(): BaseAudioContext {
    return this.gate.context
  }

  private startTimeOf({ startFrame, endFrame }: AudioSegment): number {
    const { rate, frame } = this.transport
    return soundTimeOf(this.transport, rate > 0 ? Math.max(startFrame, frame) : Math.min(endFrame, frame))
  }

  private endTimeOf({ startFrame, endFrame }: AudioSegment): number {
    return soundTimeOf(this.transport, this.transport.rate > 0 ? endFrame : startFrame)
  }

  private setEnd(): void {
    this.endTime = this.endTimeOf(this.source)
    const { overrun = 0 } = this.feed
    this.exitSecond = Math.max(0, this.secondAt(this.endTime) + (this.isForward ? overrun : -overrun))
  }

  /** Rounded once, together with the time, so that the next piece of a sound goes on at the very next sample. */
  private secondAt(time: number): number {
    return onSample(sourceSecondAt(this.source, frameAtTime(this.transport, time), this.transport.fps))
  }

  /** The crossings with its neighbours, and its sharp end. */
  private planFades(): void {
    const { fades } = this.source
    const gainAt = (time: number) => {
      const frame = frameAtTime(this.transport, time)
      return fades.reduce((gain, stage) => gain * stageGains(stage, stageFrameAt(stage, frame))[0], 1)
    }
    while (this.fadesUntil <= Math.min(this.until, this.endTime)) {
      this.fade.addPoint(this.fadesUntil - this.lag, gainAt(this.fadesUntil))
      if (this.fadesUntil === this.endTime) this.fade.addPoint(this.endTime - this.lag, 0)
      const isSteady = fades.length === 0 && this.fadesUntil < this.endTime
      this.fadesUntil = isSteady ? this.endTime : nextGainTime(this.fadesUntil, this.endTime)
    }
  }

  private open(): void {
    this.hasSound = true
    const soonest = this.context.currentTime + LEAD_SECONDS
    if (soonest > this.startTime - this.lag) {
      this.fade.addPoint(soonest, 0)
      this.fadesUntil = soonest + FADE_SECONDS + this.lag
    }
    this.planFades()
    this.onSound()
  }

  private createFeed(originFrame: number): SoundFeed {
    const { isForward, transport, lag, startTime } = this
    const { fps, rate } = transport
    const { pitch, tempo } = pitchAndTempoOf(this.source)
    if (tempo === 1) {
      return isForward ? new ForwardFeed(this.gate, this.pace) : new ReverseFeed(this.gate, this.pace)
    }
    // As in an export; backward there is none to follow.
    const frame =
      rate > 0 ? (frameToSample(originFrame, fps) * fps) / MIX_RATE : frameAtTime(transport, startTime)
    const second = sourceSecondAt(this.source, frame, fps)
    const settings = {
      position: playedPosition(isForward ? second : -second, MIX_RATE, pitch),
      pitch,
      tempo,
      rate: Math.abs(rate),
    }
    const sampleAt = (time: number) =>
      Math.round((Math.abs(frameAtTime(transport, time + lag) - frame) / fps) * MIX_RATE)
    const pace = isForward ? this.pace : -this.pace
    return new StretchFeed(this.gate, pace, settings, startTime - lag, sampleAt)
  }

  private async fillSound(): Promise<void> {
    await this.feed.prepare?.()
    while (!this.isOver && !this.isStopped && this.place.time < this.until) {
      const window = await this.windowAtPlace()
      if (this.isStopped) return
      if (!window) continue
      if (!this.hasSound) this.open()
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
    const length = this.hasSound
      ? windowLength(this.pace, NEXT_WINDOW_SECONDS)
      : windowLength(this.pace, FIRST_WINDOW_SECONDS) + (this.feed.runUp ?? 0)
    const target = isForward ? second : Math.max(exitSecond, second - length)
    const wanted = (isForward ? length : second - target) + 2 * WINDOW_EDGE_SECONDS
    const loaded = await this.loadWindow(this.source, target, wanted).catch(() => null)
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
}

function windowLength(pace: number, seconds: number): number {
  return Math.max(SHORTEST_WINDOW_SECONDS, pace * seconds)
}

function onSample(seconds: number): number {
  return Math.round(seconds * MIX_RATE) / MIX_RATE
}
