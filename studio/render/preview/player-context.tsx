import {
  createContext,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import type { Size } from '@/base/geometry'
import {
  type ClockEvent,
  createPlaybackClock,
  type PlaybackClock,
  type PlaybackClockOptions,
} from './playback-clock'

/** The one timeline that a player has. */
const ROOT_ID = 'player-comp'

type FrameByRoot = Partial<Record<typeof ROOT_ID, number>>

interface PlayerState {
  rootId: typeof ROOT_ID
  inFrame: number | null
  outFrame: number | null
  playing: boolean
  /** The same without drawing the view again. */
  imperativePlaying: RefObject<boolean>
  playbackRate: number
  setPlaybackRate(rate: number): void
  setFrame(frames: FrameByRoot | ((current: Required<FrameByRoot>) => FrameByRoot)): void
  setPlaying(playing: boolean | ((current: boolean) => boolean)): void
}

type CompositionSize = Size & { fps: number; durationInFrames: number }

const ClockContext = createContext<PlaybackClock | null>(null)
const PlayerStateContext = createContext<PlayerState | null>(null)
export const CompositionSizeContext = createContext<CompositionSize | null>(null)

export function usePlaybackClock(): PlaybackClock {
  return inPlayer(useContext(ClockContext))
}

export function usePlayerState(): PlayerState {
  return inPlayer(useContext(PlayerStateContext))
}

export function useCompositionSize(): CompositionSize {
  return inPlayer(useContext(CompositionSizeContext))
}

export function useIsPlaying(): boolean {
  return useClock(PLAYING_EVENTS, ({ isPlaying }) => isPlaying)
}

export function usePlayerFrame(): number {
  return useClock(FRAME_EVENTS, ({ currentFrame }) => currentFrame)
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
  useEffect(() => () => own?.dispose(), [own])
  return <ClockContext value={clock}>{children}</ClockContext>
}

/** Bounds the clock above it, and hands its state to the views beneath. */
export function PlayerStateBridge({
  children,
  inFrame,
  outFrame,
}: {
  children: ReactNode
  inFrame: number | null
  outFrame: number | null
}) {
  const clock = usePlaybackClock()
  const playing = useIsPlaying()
  const playbackRate = useClock(RATE_EVENTS, (clock) => clock.playbackRate)
  const imperativePlaying = useRef(playing)
  useEffect(() => {
    clock.setInPoint(inFrame)
    clock.setOutPoint(outFrame)
  }, [clock, inFrame, outFrame])
  useEffect(
    () =>
      follow(clock, PLAYING_EVENTS, () => {
        imperativePlaying.current = clock.isPlaying
      }),
    [clock],
  )
  const state = useMemo<PlayerState>(
    () => ({
      rootId: ROOT_ID,
      inFrame,
      outFrame,
      playing,
      imperativePlaying,
      playbackRate,
      setPlaybackRate(rate) {
        clock.playbackRate = rate
      },
      setFrame(frames) {
        const { currentFrame } = clock
        const frame = (typeof frames === 'function' ? frames({ [ROOT_ID]: currentFrame }) : frames)[ROOT_ID]
        if (frame !== undefined && frame !== currentFrame) clock.seekToFrame(frame)
      },
      setPlaying(next) {
        const wanted = typeof next === 'function' ? next(clock.isPlaying) : next
        if (wanted && !clock.isPlaying) clock.play()
        else if (!wanted && clock.isPlaying) clock.pause()
      },
    }),
    [clock, inFrame, outFrame, playing, playbackRate],
  )
  return <PlayerStateContext value={state}>{children}</PlayerStateContext>
}

const PLAYING_EVENTS = ['play', 'pause', 'ended'] as const
const FRAME_EVENTS = ['framechange'] as const
const RATE_EVENTS = ['ratechange'] as const

/** Draws the view again when one of these events has changed the value; hand in the same list each time. */
function useClock<Value>(events: readonly ClockEvent[], read: (clock: PlaybackClock) => Value): Value {
  const clock = usePlaybackClock()
  const subscribe = useCallback((listener: () => void) => follow(clock, events, listener), [clock, events])
  return useSyncExternalStore(subscribe, () => read(clock))
}

function follow(clock: PlaybackClock, events: readonly ClockEvent[], listener: () => void): () => void {
  for (const name of events) clock.addEventListener(name, listener)
  return () => {
    for (const name of events) clock.removeEventListener(name, listener)
  }
}

function inPlayer<Value>(value: Value | null): Value {
  if (value === null) throw new Error('This view belongs inside a player')
  return value
}
