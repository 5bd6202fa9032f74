import { createLogger } from '@/base/logger'
import { voicesFor } from '../mixdown/segment-stream'
import type { AudioSegment, SoundPlan } from '../mixdown/sound-plan'
import { heardEffects, keyedMixes } from '../mixdown/sound-stage'
import { ClipVoice, type LoadWindow } from './clip-voice'
import { sourceSecondAt } from './segment-sound'
import { frameAtTime, type Transport } from './transport'

/** A busy page may be late by most of this without a gap in the sound. */
const AHEAD_SECONDS = 3
const FILL_INTERVAL_MS = 250
const READY_SECONDS = 2

const log = createLogger('TimelinePlayer')

/** Plays a plan of sounds in step with a context's time. */
export class TimelinePlayer {
  private plan: SoundPlan = { segments: [], voices: [] }
  private transport: Transport | null = null
  private readonly voices = new Map<string, ClipVoice>()
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly destination: AudioNode,
    private readonly loadWindow: LoadWindow,
    /** What is laid on a clip's gain for the moment. */
    private readonly liveGainOf: (segment: AudioSegment) => number = () => 1,
  ) {}

  /** What plays goes on where its clip has the same sound at the same place. */
  setPlan(plan: SoundPlan): void {
    this.plan = plan
    const segments = new Map(plan.segments.map((segment) => [voiceKey(segment), segment]))
    for (const [key, voice] of this.voices) {
      const segment = segments.get(key)
      if (segment) voice.update(segment, voicesFor(segment, plan.voices))
      else this.endVoice(key, voice)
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
    for (const [key, voice] of this.voices) this.endVoice(key, voice)
  }

  /** Decodes what sounds at a frame, so that playing starts there at once. */
  prepare(frame: number, fps: number): void {
    for (const segment of this.plan.segments) {
      if (frame < segment.startFrame || frame >= segment.endFrame) continue
      const second = Math.max(0, sourceSecondAt(segment, frame, fps))
      this.loadWindow(segment, second, READY_SECONDS).catch(() => {})
    }
  }

  updateLiveGains(): void {
    for (const voice of this.voices.values()) voice.setLiveGain(this.liveGainOf(voice.segment))
  }

  /** Plans the next seconds; settles once that is done. */
  async fill(): Promise<void> {
    const { transport, plan } = this
    if (!transport) return
    const now = this.destination.context.currentTime
    const until = now + AHEAD_SECONDS
    for (const [key, voice] of this.voices) if (voice.endTime < now) this.endVoice(key, voice)
    const heard = [frameAtTime(transport, now), frameAtTime(transport, until)].sort((a, b) => a - b)
    const [from, to] = heard as [number, number]
    for (const segment of plan.segments) {
      if (segment.endFrame <= from || segment.startFrame >= to) continue
      const key = voiceKey(segment)
      if (this.voices.has(key)) continue
      const ducking = voicesFor(segment, plan.voices)
      const gain = this.liveGainOf(segment)
      this.voices.set(
        key,
        new ClipVoice(segment, ducking, transport, this.destination, this.loadWindow, gain),
      )
    }
    const filling = [...this.voices.values()].map((voice) => voice.fill(until))
    for (const result of await Promise.allSettled(filling)) {
      if (result.status === 'rejected') log.warn('A clip could not be played', result.reason)
    }
  }

  private endVoice(key: string, voice: ClipVoice): void {
    this.voices.delete(key)
    voice.end()
  }
}

/** Everything of a segment that a running voice cannot change. */
function voiceKey({ path, src, startFrame, endFrame, source, stages, ...segment }: AudioSegment): string {
  return JSON.stringify([
    path,
    src,
    startFrame,
    endFrame,
    source,
    segment.speed,
    segment.isReversed,
    segment.pitchShiftSemitones,
    stages.map((stage) => {
      const effects = heardEffects(stage.item)
      return keyedMixes(effects, stage).map((mixAt, index) => [effects[index]!.type, mixAt !== undefined])
    }),
  ])
}
