import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { createPlaybackClock, type PlaybackClock } from './playback-clock'

const ClockContext = createContext<PlaybackClock | null>(null)

export function usePlaybackClock(): PlaybackClock {
  return inPlayer(useContext(ClockContext))
}

export function useIsPlaying(): boolean {
  const clock = usePlaybackClock()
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

/** Keeps a clock of its own for the views beneath, or lends them the given one, which stays its owner's. */
export function PlaybackClockProvider({
  children,
  fps,
  durationInFrames,
  clock: given,
}: {
  children: ReactNode
  fps: number
  durationInFrames: number
  clock?: PlaybackClock
}) {
  const [own] = useState(() => (given ? null : createPlaybackClock({ fps, durationInFrames })))
  const clock = inPlayer(given ?? own)
  useEffect(() => {
    if (clock.fps !== fps) clock.fps = fps
    if (clock.durationInFrames !== durationInFrames) clock.durationInFrames = durationInFrames
  }, [clock, fps, durationInFrames])
  useEffect(() => () => own?.dispose(), [own])
  return <ClockContext value={clock}>{children}</ClockContext>
}

const PLAYING_EVENTS = ['play', 'pause', 'ended'] as const

function inPlayer<Value>(value: Value | null): Value {
  if (value === null) throw new Error('This view belongs inside a player')
  return value
}
