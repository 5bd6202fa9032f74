import { useEffect, useEffectEvent } from 'react'
import { shouldReseekVideo } from '@/media/waveform/waveform-drawing'
import type { ClockEvent, PlaybackClock } from '@/render/preview/playback-clock'
import { usePlaybackClock } from '@/render/preview/player-context'

const TRANSPORT_EVENTS = ['framechange', 'play', 'pause', 'ended', 'ratechange'] as const

/** Writes the frame that the player shows, now and whenever it is another one, without drawing the view again. */
export function useEachFrame(write: (frame: number) => void): void {
  const clock = usePlaybackClock()
  const writeLatest = useEffectEvent(write)
  useEffect(() => {
    writeLatest(clock.currentFrame)
    return onClock(clock, ['framechange'], () => writeLatest(clock.currentFrame))
  }, [clock])
}

/** Keeps a film or a sound at the time of the player. Backward it shows frame after frame, in silence. */
export function followClock(element: HTMLMediaElement, clock: PlaybackClock): () => void {
  const follow = () => {
    if (element.readyState === HTMLMediaElement.HAVE_NOTHING) return
    // The middle of the frame: rounding never shows its neighbour.
    const seconds = Math.min(element.duration, (clock.currentFrame + 0.5) / clock.fps)
    if (clock.isPlaying && clock.playbackRate > 0) {
      // It runs out by itself; asked to play there, it would begin anew.
      if (seconds >= element.duration - 1 / clock.fps) return
      element.playbackRate = clock.playbackRate
      if (element.paused || shouldReseekVideo(element, seconds, clock.fps)) element.currentTime = seconds
      // Another pause may come before it has begun.
      if (element.paused) element.play().catch(() => {})
      return
    }
    element.pause()
    // A seek under way is let through, or a quick scrub would show nothing until it rests.
    if (!element.seeking && Math.abs(element.currentTime - seconds) >= 0.5 / clock.fps) {
      element.currentTime = seconds
    }
  }
  const stop = onClock(clock, TRANSPORT_EVENTS, follow)
  element.addEventListener('loadedmetadata', follow)
  element.addEventListener('seeked', follow)
  follow()
  return () => {
    stop()
    element.removeEventListener('loadedmetadata', follow)
    element.removeEventListener('seeked', follow)
    element.pause()
  }
}

export function onClock(
  clock: PlaybackClock,
  events: readonly ClockEvent[],
  listener: () => void,
): () => void {
  for (const name of events) clock.addEventListener(name, listener)
  return () => {
    for (const name of events) clock.removeEventListener(name, listener)
  }
}
