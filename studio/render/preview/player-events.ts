/*
 * Keeps listeners by event name and calls them in the order they were added, each with the event's
 * detail. The named dispatch methods all go through dispatchEvent, which catches and logs what a
 * listener throws.
 */
import { createLogger } from '@/base/logger'

export type PlayerEventName =
  | 'seeked'
  | 'timeupdate'
  | 'play'
  | 'pause'
  | 'ended'
  | 'ratechange'
  | 'volumechange'
  | 'fullscreenchange'
  | 'error'
  | 'waiting'
  | 'resume'

export type PlayerListener = (event: { detail?: unknown }) => void

const log = createLogger('Player')

/** What a player tells whoever holds it. A listener that fails leaves the others alone. */
export class PlayerEventEmitter {
  private readonly listeners = new Map<PlayerEventName, PlayerListener[]>()

  addEventListener(name: PlayerEventName, listener: PlayerListener): void {
    // A new array, never a changed one: a dispatch under way goes on over the list it began with.
    // A listener added twice is called twice.
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener])
  }

  removeEventListener(name: PlayerEventName, listener: PlayerListener): void {
    // Takes out every entry of this listener, also one added twice.
    const left = (this.listeners.get(name) ?? []).filter((other) => other !== listener)
    this.listeners.set(name, left)
  }

  dispatchSeek(frame: number): void {
    this.dispatchEvent('seeked', { frame })
  }

  dispatchPlay(): void {
    this.dispatchEvent('play')
  }

  dispatchPause(): void {
    this.dispatchEvent('pause')
  }

  dispatchRateChange(playbackRate: number): void {
    this.dispatchEvent('ratechange', { playbackRate })
  }

  dispatchEvent(name: PlayerEventName, detail?: unknown): void {
    for (const listener of this.listeners.get(name) ?? []) {
      try {
        listener({ detail })
      } catch (error) {
        log.error(`Error in event listener for ${name}:`, error)
      }
    }
  }
}
