import { createLogger } from '@/base/logger'
import { haveSameEffectTypes, lineEnd, lineStart, type SoundLine, soundLines } from '../mixdown/sound-lines'
import type { AudioSegment, SoundPlan } from '../mixdown/sound-plan'
import { type HeardPlan, LineVoice } from './line-voice'
import type { LoadWindow } from './source-player'
import { frameAtTime, type Transport } from './transport'
import { loadStart } from './window-files'

/** A busy page may be late by most of this without a gap in the sound. */
const AHEAD_SECONDS = 3
const FILL_INTERVAL_MS = 250
/** It may take so long from the wish to play until the first sound. */
const START_SECONDS = 0.5

const log = createLogger('TimelinePlayer')

/** Plays a plan of sounds in step with a context's time. */
export class TimelinePlayer {
  private lines: readonly SoundLine[] = []
  private plan: HeardPlan
  private transport: Transport | null = null
  private readonly voices = new Map<SoundLine, LineVoice>()
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly destination: AudioNode,
    private readonly loadWindow: LoadWindow,
    /** What is laid on a clip's gain for the moment. */
    liveGainOf: (segment: AudioSegment) => number = () => 1,
  ) {
    this.plan = { ducking: [], liveGainOf }
  }

  /** What plays goes on where it sounds the same. */
  setPlan({ segments, voices }: SoundPlan, fps: number): void {
    this.lines = soundLines(segments, fps)
    this.plan = { ...this.plan, ducking: voices }
    const playing = [...this.voices]
    this.voices.clear()
    for (const [line, voice] of playing) {
      const next = this.lines.find((other) => isHeardAt(other, voice.frame) && canTakeOver(other, line))
      // Where two lines have become one, the first voice goes on.
      if (next && !this.voices.has(next)) {
        voice.update(next, this.plan)
        this.voices.set(next, voice)
      } else voice.end()
    }
    void this.fill()
  }

  /** Starts anew from a frame of the timeline. */
  play(transport: Transport): void {
    this.stop()
    if (transport.rate === 0) return
    this.transport = transport
    this.timer = setInterval(() => void this.fill(), FILL_INTERVAL_MS)
    void this.fill()
  }

  stop(): void {
    clearInterval(this.timer)
    this.transport = null
    for (const voice of this.voices.values()) voice.end()
    this.voices.clear()
  }

  /** Decodes what sounds at a frame, so that playing starts there at once. */
  prepare(frame: number, fps: number): void {
    for (const line of this.lines) {
      if (isHeardAt(line, frame)) void loadStart(line, frame, fps, this.loadWindow, START_SECONDS)
    }
  }

  updateLiveGains(): void {
    for (const voice of this.voices.values()) voice.updateGains()
  }

  /** Plans the next seconds; settles once that is done. */
  async fill(): Promise<void> {
    const { transport } = this
    if (!transport) return
    const now = this.destination.context.currentTime
    const until = now + AHEAD_SECONDS
    for (const [line, voice] of this.voices) {
      if (voice.endTime >= now) continue
      voice.end()
      this.voices.delete(line)
    }
    const heard = [frameAtTime(transport, now), frameAtTime(transport, until)].sort((a, b) => a - b)
    const [from, to] = heard as [number, number]
    for (const line of this.lines) {
      if (lineEnd(line) <= from || lineStart(line) >= to || this.voices.has(line)) continue
      this.voices.set(line, new LineVoice(line, this.plan, transport, this.destination, this.loadWindow))
    }
    const filling = [...this.voices.values()].map((voice) => voice.fill(until))
    for (const result of await Promise.allSettled(filling)) {
      if (result.status === 'rejected') log.warn('A clip could not be played', result.reason)
    }
  }
}

function isHeardAt(line: SoundLine, frame: number): boolean {
  return lineStart(line) <= frame && frame < lineEnd(line)
}

/** They differ in nothing that a running voice cannot change. */
function canTakeOver({ pieces: [next] }: SoundLine, { pieces: [running] }: SoundLine): boolean {
  if (!next || !running || next.src !== running.src || next.path.length !== running.path.length) return false
  return running.path.every(
    ({ trackId }, depth) =>
      trackId === next.path[depth]?.trackId &&
      haveSameEffectTypes(running.stages[depth]!, next.stages[depth]!),
  )
}
