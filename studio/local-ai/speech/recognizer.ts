/*
 * Hears sound that arrives in chunks on a port and posts segments, progress and a closing done.
 * Chunks wait in a queue, from which work takes one at a time and then calls itself for the next.
 * Because work returns at once while something is missing, busy or paused, a new chunk, a finished
 * load and a resume can all simply call it. The settings object marks the current run: after each
 * wait it is compared, and results of an older run are dropped.
 */
import type { MonoChunk } from '@/audio/decode/mono-samples'
import { firstOf, lastOf } from '@/base/known-entries'
import { reasonOf } from '@/base/text-error'
import type { RecognizerAnswer, RecognizerRequest, RecognizerSettings } from './recognizer-messages'
import { normaliseWordTimes, RecentWords, type WordChunk } from './word-times'

/** A loaded model. */
export interface HearingModel {
  /** Mono at 16 kHz. */
  hear(samples: Float32Array<ArrayBuffer>): Promise<readonly WordChunk[]>
}

type Post = (answer: RecognizerAnswer) => void

const SAMPLE_RATE = 16_000
/**
 * Tells a model that has no room from one that fails at a sound, going by the words of the error.
 */
const OUT_OF_MEMORY = /memory|allocat|buffer size/i

/** Hears one sound after the other, chunk by chunk, for the worker that owns it. */
export class Recognizer {
  private model: HearingModel | null = null
  private settings: RecognizerSettings | null = null
  private port: MessagePort | null = null
  private waiting: MonoChunk[] = []
  private isBusy = false
  private isPaused = false
  private readonly recent = new RecentWords()
  private loads: Promise<void> = Promise.resolve()

  constructor(
    private readonly load: (settings: RecognizerSettings, post: Post) => Promise<HearingModel>,
    private readonly post: Post,
  ) {}

  /** Settles once a model that is asked for has loaded, or failed to. */
  async take(request: RecognizerRequest): Promise<void> {
    if (request.type === 'port') this.follow(request.port)
    else if (request.type === 'pause') this.isPaused = true
    else if (request.type === 'init') await this.begin(request)
    else if (this.isPaused) {
      // A resume without a pause before it does nothing.
      this.isPaused = false
      void this.work()
    }
  }

  private follow(port: MessagePort): void {
    this.port = port
    // Setting onmessage also starts the port, so chunks that were posted to it earlier arrive now.
    port.onmessage = ({ data }: MessageEvent<MonoChunk>) => {
      this.waiting.push(data)
      this.tellBacklog()
      void this.work()
    }
  }

  private begin(settings: RecognizerSettings): Promise<void> {
    this.settings = settings
    this.model = null
    // Chunks that came before are dropped, so init has to arrive ahead of the sound it belongs to.
    this.waiting = []
    this.recent.clear()
    // A chunk of the run before may still be in the model. Its work returns without touching this
    // flag, so it must be cleared here.
    this.isBusy = false
    this.isPaused = false
    // Loads are chained so that two never run at once. Errors are caught inside, which keeps the
    // chain going for the next init.
    this.loads = this.loads.then(async () => {
      try {
        const model = await this.load(settings, this.post)
        // Another init came during the load; its own load is next in the chain.
        if (this.settings !== settings) return
        this.model = model
        void this.work()
      } catch (error) {
        this.fail(error, true)
      }
    })
    return this.loads
  }

  private async work(): Promise<void> {
    const { settings, model } = this
    if (!settings || !model || this.isBusy || this.isPaused) return
    const chunk = this.waiting.shift()
    if (!chunk) return
    this.isBusy = true
    this.tellBacklog()
    try {
      await this.transcribeAudioChunk(chunk, model, settings)
    } catch (error) {
      // The busy flag stays set after a failure, so no further chunk is heard until the next init.
      if (this.settings === settings) this.fail(error, OUT_OF_MEMORY.test(String(error)))
      return
    }
    if (this.settings !== settings) return
    this.isBusy = false
    void this.work()
  }

  private async transcribeAudioChunk(
    { samples, timestamp, isLast }: MonoChunk,
    model: HearingModel,
    settings: RecognizerSettings,
  ): Promise<void> {
    const duration = samples.length / SAMPLE_RATE
    if (duration > 0) {
      this.tellProgress(settings, timestamp)
      const heard = await model.hear(samples)
      if (this.settings !== settings) return
      // Words repeated at the border of two chunks are left out, so nothing may remain although
      // the model heard something.
      const words = this.recent.add(normaliseWordTimes(heard, timestamp, duration))
      if (words.length > 0) {
        const text = words.map((word) => word.text).join('')
        const segment = { text, start: firstOf(words).start, end: lastOf(words).end, words }
        this.post({ type: 'segment', segment })
      }
    }
    if (duration > 0 || isLast) {
      // The sound may end short of its range; infinity is cut to 1, so the last report is still
      // complete.
      this.tellProgress(settings, isLast ? Number.POSITIVE_INFINITY : timestamp + duration)
    }
    if (isLast) this.post({ type: 'done' })
  }

  private tellProgress({ range: { start, end } }: RecognizerSettings, seconds: number): void {
    // In a range from 10 to 30, second 15 gives 5 / 20 = 0.25. A range without length stays at 0
    // instead of dividing by zero.
    const progress = Math.min(1, end > start ? (seconds - start) / (end - start) : 0)
    this.post({ type: 'progress', event: { stage: 'transcribing', progress } })
  }

  private tellBacklog(): void {
    this.port?.postMessage(this.waiting.length)
  }

  private fail(error: unknown, isModelUnavailable: boolean): void {
    this.post({ type: 'error', ...reasonOf(error), isModelUnavailable })
  }
}
