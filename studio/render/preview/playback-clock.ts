import { playbackAudioContext } from '@/audio/playback/playback-graph'

export interface PlaybackClockOptions {
  fps: number
  durationInFrames: number
  initialFrame?: number
  /** Begins anew at the end instead of stopping. */
  loop?: boolean
  onEnded?(): void
}

/** Listeners read the clock itself. `framechange` comes before `ended`, `seek` before its `framechange`. */
export type ClockEvent = 'framechange' | 'play' | 'pause' | 'seek' | 'ratechange' | 'ended' | 'timeupdate'

const TIME_UPDATE_INTERVAL_MS = 250
/** Hidden pages are not repainted, but their sound goes on. */
const HIDDEN_STEP_MS = 250
const WITHOUT_PAGE_STEP_MS = 16
/** What a picture takes to the screen. */
const PICTURE_DELAY_MS = 40
/** A larger error against the sound is a jump of the sound itself. */
const LARGEST_DRIFT_MS = 60
/** How much of it goes with each reading. */
const DRIFT_CORRECTION = 0.02
/** Far below a frame: keeps whole frames whole. */
const ROUNDING_SLACK = 1e-6

/** The frame of one player. While sound plays, its time is that of the sound that is heard, so that pictures follow it. */
export class PlaybackClock {
  loop: boolean
  private _fps: number
  private _durationInFrames: number
  private _currentFrame: number
  private _playbackRate = 1
  private _isPlaying = false
  private inPoint: number | null = null
  private outPoint: number | null = null
  private readonly onEnded?: () => void
  private readonly listeners = new Map<ClockEvent, Set<() => void>>()

  /** The stretch that plays: when it began, and where. */
  private startTime = 0
  private startPosition = 0
  private lastTimeUpdate = 0

  /** Null is the page's own timer. */
  private timeSource: AudioContext | null = null
  private timeOffset = 0
  /** ms by which sound comes later than pictures, as with wireless headphones. */
  private soundDelay = 0
  private lastTime: number | null = null
  /** The sound's time as it was last told, and the page's at that moment. */
  private soundTime = { time: 0, pageTime: 0 }

  private stopLoop: () => void = () => {}
  private readonly page = new AbortController()

  constructor({ fps, durationInFrames, initialFrame = 0, loop = false, onEnded }: PlaybackClockOptions) {
    this._fps = fps
    this._durationInFrames = durationInFrames
    this._currentFrame = initialFrame
    this.loop = loop
    this.onEnded = onEnded
    const { signal } = this.page
    const catchUp = () => {
      if (this._isPlaying) this.startLoop()
    }
    if ('document' in globalThis) document.addEventListener('visibilitychange', catchUp, { signal })
    if ('window' in globalThis) {
      window.addEventListener('focus', catchUp, { signal })
      window.addEventListener('pageshow', catchUp, { signal })
    }
  }

  get currentFrame(): number {
    return this._currentFrame
  }

  /** The frame whose sound is played now and heard when the frame shows. */
  get soundFrame(): number {
    return this._isPlaying ? this.frameAt(this.now() + this.soundDelay) : this._currentFrame
  }

  get isPlaying(): boolean {
    return this._isPlaying
  }

  get fps(): number {
    return this._fps
  }

  set fps(fps: number) {
    this.restartFromHere(() => {
      this._fps = fps
    })
  }

  get durationInFrames(): number {
    return this._durationInFrames
  }

  set durationInFrames(frames: number) {
    this._durationInFrames = frames
  }

  get playbackRate(): number {
    return this._playbackRate
  }

  /** Below 0 backward. */
  set playbackRate(rate: number) {
    if (rate === this._playbackRate) return
    this.restartFromHere(() => {
      this._playbackRate = rate
    })
    this.emit('ratechange')
  }

  get actualFirstFrame(): number {
    return Math.max(0, Math.min(this.inPoint ?? 0, this._durationInFrames - 1))
  }

  get actualLastFrame(): number {
    const end = Math.min(this.outPoint ?? this._durationInFrames, this._durationInFrames)
    return Math.max(this.actualFirstFrame, end - 1)
  }

  /** The range that plays; the out point is the frame after its last. */
  setInPoint(frame: number | null): void {
    this.inPoint = frame
  }

  setOutPoint(frame: number | null): void {
    this.outPoint = frame
  }

  /** At the end of the range it begins anew. */
  play(): void {
    if (this._isPlaying) return
    const isForward = this._playbackRate >= 0
    if (isForward && this._currentFrame >= this.actualLastFrame) this._currentFrame = this.actualFirstFrame
    else if (!isForward && this._currentFrame <= this.actualFirstFrame)
      this._currentFrame = this.actualLastFrame
    this._isPlaying = true
    this.startStretch(this._currentFrame)
    this.emit('play')
    if (this._isPlaying) this.startLoop()
  }

  pause(): void {
    if (!this._isPlaying) return
    this._isPlaying = false
    this.stopLoop()
    this.emit('pause')
  }

  seekToFrame(frame: number): void {
    const wanted = Math.max(0, Math.min(Math.round(frame), Math.max(0, this._durationInFrames - 1)))
    const hasMoved = wanted !== this._currentFrame
    this._currentFrame = wanted
    this.startStretch(wanted)
    this.emit('seek')
    if (hasMoved) this.emit('framechange')
  }

  addEventListener(name: ClockEvent, listener: () => void): void {
    const listeners = this.listeners.get(name) ?? new Set()
    this.listeners.set(name, listeners.add(listener))
  }

  removeEventListener(name: ClockEvent, listener: () => void): void {
    this.listeners.get(name)?.delete(listener)
  }

  dispose(): void {
    this._isPlaying = false
    this.stopLoop()
    this.page.abort()
    this.listeners.clear()
  }

  /** Milliseconds that never run backward, also where one source takes over from the other. */
  private now(pageTime = performance.now()): number {
    const context = playbackAudioContext()
    const source = context?.state === 'running' ? context : null
    const reading = source ? this.steadySoundTime(source, pageTime) : pageTime
    if (source !== this.timeSource) {
      this.timeOffset = this.lastTime === null ? 0 : this.lastTime - reading
      this.timeSource = source
    }
    this.soundDelay = source ? soundDelayOf(source) : 0
    const time = reading - this.soundDelay + this.timeOffset
    this.lastTime = Math.max(this.lastTime ?? Number.NEGATIVE_INFINITY, time)
    return this.lastTime
  }

  /** The sound's own time moves in leaps of up to 30 ms, which frames would follow: between them the page's leads. */
  private steadySoundTime(source: AudioContext, pageTime: number): number {
    const reading = source.currentTime * 1000
    const expected = this.soundTime.time + pageTime - this.soundTime.pageTime
    const drift = reading - expected
    const isJump = source !== this.timeSource || Math.abs(drift) > LARGEST_DRIFT_MS
    const time = isJump ? reading : expected + drift * DRIFT_CORRECTION
    this.soundTime = { time, pageTime }
    return time
  }

  /** Its sound begins now, and so does the stretch when that is heard. */
  private startStretch(position: number): void {
    this.startTime = this.now() + this.soundDelay
    this.startPosition = position
  }

  private positionAt(time: number): number {
    const seconds = Math.max(0, time - this.startTime) / 1000
    return this.startPosition + seconds * this._fps * this._playbackRate
  }

  /** Rounded towards where it came from. */
  private frameAt(time: number): number {
    const position = this.positionAt(time)
    const isForward = this._playbackRate >= 0
    return isForward ? Math.floor(position + ROUNDING_SLACK) : Math.ceil(position - ROUNDING_SLACK)
  }

  private restartFromHere(change: () => void): void {
    const position = this._isPlaying ? this.positionAt(this.now() + this.soundDelay) : this._currentFrame
    change()
    this.startStretch(position)
  }

  /** True when playing has ended. */
  private advanceTo(time: number): boolean {
    const isForward = this._playbackRate >= 0
    const frame = this.frameAt(time)
    const { actualFirstFrame: first, actualLastFrame: last } = this
    if (isForward ? frame > last : frame < first) {
      if (!this.loop) {
        this.end(isForward ? last : first)
        return true
      }
      this._currentFrame = isForward ? first : last
      this.startStretch(this._currentFrame)
      this.emit('framechange')
    } else if (frame !== this._currentFrame) {
      this._currentFrame = frame
      this.emit('framechange')
    }
    if (time - this.lastTimeUpdate >= TIME_UPDATE_INTERVAL_MS) {
      this.lastTimeUpdate = time
      this.emit('timeupdate')
    }
    return false
  }

  private end(frame: number): void {
    this._currentFrame = frame
    this.stopLoop()
    // Still playing here: who follows the last frame must not take the clock for stopped and start it again.
    this.emit('framechange')
    this._isPlaying = false
    this.emit('ended')
    this.onEnded?.()
  }

  /** With the screen while it shows the page, else by a timer. */
  private startLoop(): void {
    this.stopLoop()
    // The screen's time comes in even steps, whenever the page gets to its turn.
    const step = (screenTime?: number) => {
      if (this._isPlaying && !this.advanceTo(this.now(screenTime)) && this._isPlaying) this.startLoop()
    }
    const hasPage = 'document' in globalThis
    if (hasPage && !document.hidden) {
      const request = requestAnimationFrame(step)
      this.stopLoop = () => cancelAnimationFrame(request)
    } else {
      const timer = setTimeout(() => step(), hasPage ? HIDDEN_STEP_MS : WITHOUT_PAGE_STEP_MS)
      this.stopLoop = () => clearTimeout(timer)
    }
  }

  private emit(name: ClockEvent): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener()
  }
}

export function createPlaybackClock(options: PlaybackClockOptions): PlaybackClock {
  return new PlaybackClock(options)
}

/** Not every browser tells how long its output takes. */
function soundDelayOf({ baseLatency = 0, outputLatency = 0 }: Partial<AudioContext>): number {
  return Math.max(0, (baseLatency + outputLatency) * 1000 - PICTURE_DELAY_MS)
}
