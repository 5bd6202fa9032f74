/*
 * Passes one playback clock down through React context, and lets views read it or redraw when its
 * playing state changes. The provider either makes a clock once and disposes of it, or lends one
 * from outside. In both cases it copies changed settings onto the clock after rendering.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { createPlaybackClock, type PlaybackClock, type PlaybackClockOptions } from './playback-clock'

const PLAYING_EVENTS = ['play', 'pause', 'ended'] as const

const ClockContext = createContext<PlaybackClock | null>(null)

export function usePlaybackClock(): PlaybackClock {
  return inPlayer(useContext(ClockContext))
}

export function useIsPlaying(): boolean {
  const clock = usePlaybackClock()
  // Kept the same while the clock is, so that React does not subscribe anew on each drawing.
  const subscribe = useCallback(
    (listener: () => void) => {
      for (const name of PLAYING_EVENTS) clock.addEventListener(name, listener)
      return () => {
        for (const name of PLAYING_EVENTS) clock.removeEventListener(name, listener)
      }
    },
    [clock],
  )
  return useSyncExternalStore(subscribe, () => clock.isPlaying)
}

/** Keeps a clock of its own, or lends the given one, which stays its owner's. */
export function PlaybackClockProvider({
  children,
  fps,
  durationInFrames,
  initialFrame,
  loop = false,
  onEnded,
  clock: given,
}: PlaybackClockOptions & { children: ReactNode; clock?: PlaybackClock }) {
  // The clock is made once, so it calls the newest onEnded through this ref.
  const ended = useRef(onEnded)
  useEffect(() => {
    ended.current = onEnded
  }, [onEnded])
  const [own] = useState(() =>
    given
      ? null
      : createPlaybackClock({
          fps,
          durationInFrames,
          initialFrame,
          loop,
          onEnded: () => ended.current?.(),
        }),
  )
  const clock = inPlayer(given ?? own)
  useEffect(() => {
    if (clock.fps !== fps) clock.fps = fps
    if (clock.durationInFrames !== durationInFrames) clock.durationInFrames = durationInFrames
    if (clock.loop !== loop) clock.loop = loop
  }, [clock, fps, durationInFrames, loop])
  // Null for a lent clock, so that one is never disposed of here.
  useEffect(() => () => own?.dispose(), [own])
  return <ClockContext value={clock}>{children}</ClockContext>
}

function inPlayer<Value>(value: Value | null): Value {
  if (value === null) throw new Error('This view belongs inside a player')
  return value
}
