import { mapTuple } from '@/base/map-tuple'
import { STRETCH_WINDOW, TimeStretcher } from '../effects/time-stretcher'
import { MIX_RATE } from '../mixdown/mix-format'
import { resamplingReach } from '../resampling'
import { buildReverseSlice, planReverseSlice } from './reverse-slices'
import type { StretchMessage, StretchSettings } from './stretch-messages'
import { createStretchNode, loadStretchWorklet } from './stretch-node'

/** A second of the source, and the context's second at which it is to sound. */
export interface SourcePlace {
  second: number
  time: number
}

/** Decoded sound that may be used from `start` to `end`, in seconds of the source. */
export interface SourceWindow {
  buffer: AudioBuffer
  /** Of the buffer's first sample. */
  bufferStart: number
  start: number
  end: number
  /** Behind it nothing more is to be heard. */
  isLast: boolean
}

/** Plays a source from one place on, window after window. */
export interface SoundFeed {
  /** Source seconds before the first sound that shape it. */
  readonly runUp?: number
  /** Source seconds behind the end that shape the last samples. */
  readonly overrun?: number
  /** Comes before the first plan. */
  prepare?(): Promise<void>
  /** Plans what the window holds from the place on, at least up to `until`, and answers where it goes on. */
  plan(window: SourceWindow, place: SourcePlace, until: number): SourcePlace
  stop(): void
}

/** Silence behind the last samples, without which the stretcher would keep them. */
const STRETCH_TAIL_SAMPLES = 8192

/** Time to hand a sound over: the audio thread is ahead of the context's time by a block of the device. */
export const LEAD_SECONDS = 0.03

/** Forward, at any pace; the pitch follows it. */
export class ForwardFeed implements SoundFeed {
  private readonly sources: BufferSources

  constructor(
    private readonly destination: AudioNode,
    private readonly pace: number,
  ) {
    this.sources = new BufferSources(destination)
  }

  plan({ buffer, bufferStart, end }: SourceWindow, place: SourcePlace): SourcePlace {
    const { second, time } = caughtUp(place, this.pace, this.destination.context)
    const length = end - second
    if (length <= 0) return { second, time }
    this.sources.start(buffer, this.pace, time, second - bufferStart, length)
    return { second: end, time: time + length / this.pace }
  }

  stop(): void {
    this.sources.stop()
  }
}

/** Backward, in short slices. */
export class ReverseFeed implements SoundFeed {
  private readonly sources: BufferSources

  constructor(
    private readonly destination: AudioNode,
    private readonly pace: number,
  ) {
    this.sources = new BufferSources(destination)
  }

  plan(window: SourceWindow, place: SourcePlace, until: number): SourcePlace {
    const { buffer, bufferStart, start } = window
    let { second, time } = caughtUp(place, -this.pace, this.destination.context)
    while (time < until) {
      const slice = planReverseSlice({
        cursorSeconds: second,
        rate: this.pace,
        bufferStartSeconds: bufferStart,
        bufferDurationSeconds: buffer.duration,
        firstSecond: start,
      })
      if (!slice) break
      const { sourceDurationSeconds, playbackRate } = slice
      const samples = buildReverseSlice(buffer, bufferStart, slice)
      this.sources.start(samples, playbackRate, time, 0, sourceDurationSeconds)
      second = slice.nextSourceCursorSeconds
      time += sourceDurationSeconds / playbackRate
    }
    return { second, time }
  }

  stop(): void {
    this.sources.stop()
  }
}

/** At another tempo than its pitch tells, in either direction. */
export class StretchFeed implements SoundFeed {
  readonly runUp: number
  readonly overrun: number
  private node: AudioWorkletNode | null = null

  constructor(
    private readonly destination: AudioNode,
    /** Below 0 backward. */
    private readonly pace: number,
    private readonly settings: Omit<StretchSettings, 'startTime' | 'from'>,
    private readonly startTime: number,
    /** The stretched sample that sounds at a time. */
    private readonly sampleAt: (time: number) => number,
  ) {
    const { tempo, pitch } = settings
    const from = sampleAt(startTime)
    const { inputStart } = new TimeStretcher(tempo, from)
    this.runUp = ((from * tempo - inputStart) * pitch + resamplingReach(pitch)) / MIX_RATE
    this.overrun = (STRETCH_WINDOW * pitch + resamplingReach(pitch)) / MIX_RATE
  }

  prepare(): Promise<void> {
    return loadStretchWorklet(this.destination.context)
  }

  plan(window: SourceWindow, { second, time }: SourcePlace): SourcePlace {
    const { buffer, bufferStart, start, end, isLast } = window
    const [from, to] = this.pace > 0 ? [second, end] : [start, second]
    if (from >= to) return { second, time }
    this.node ??= this.startNode()
    const { tempo, pitch } = this.settings
    const { sampleRate } = buffer
    const [first, last] = [Math.round(from * sampleRate), Math.round(to * sampleRate)]
    const offset = Math.round(bufferStart * sampleRate)
    const [left, right] = mapTuple([0, 1], (channel) => {
      const samples = buffer.getChannelData(channel).slice(first - offset, last - offset)
      if (this.pace < 0) samples.reverse()
      if (!isLast) return samples
      const ended = new Float32Array(samples.length + STRETCH_TAIL_SAMPLES * Math.ceil(tempo * pitch))
      ended.set(samples)
      return ended
    })
    this.post({ type: 'sound', first: this.pace > 0 ? first : -last, left, right })
    return { second: this.pace > 0 ? to : from, time: time + (to - from) / Math.abs(this.pace) }
  }

  stop(): void {
    this.post({ type: 'dispose' })
    this.node?.disconnect()
  }

  /** The node itself passes over what comes late. */
  private startNode(): AudioWorkletNode {
    const { context } = this.destination
    const soonest = context.currentTime + LEAD_SECONDS
    const startTime = Math.max(this.startTime, Math.ceil(soonest * context.sampleRate) / context.sampleRate)
    const from = this.sampleAt(startTime)
    const node = createStretchNode(context, { ...this.settings, startTime, from })
    node.connect(this.destination)
    return node
  }

  private post(message: StretchMessage): void {
    const transfer = message.type === 'sound' ? [message.left.buffer, message.right.buffer] : []
    this.node?.port.postMessage(message, transfer)
  }
}

class BufferSources {
  private readonly playing = new Set<AudioBufferSourceNode>()

  constructor(private readonly destination: AudioNode) {}

  start(buffer: AudioBuffer, playbackRate: number, time: number, offset: number, length: number): void {
    const source = new AudioBufferSourceNode(this.destination.context, { buffer, playbackRate })
    source.connect(this.destination)
    source.onended = () => {
      source.disconnect()
      this.playing.delete(source)
    }
    source.start(time, offset, length)
    this.playing.add(source)
  }

  stop(): void {
    for (const source of this.playing) source.stop()
  }
}

/** What can no longer sound in time is left out; the rest stays in step. */
function caughtUp(
  { second, time }: SourcePlace,
  pace: number,
  { currentTime }: BaseAudioContext,
): SourcePlace {
  const late = Math.max(0, currentTime + LEAD_SECONDS - time)
  return { second: second + late * pace, time: time + late }
}
