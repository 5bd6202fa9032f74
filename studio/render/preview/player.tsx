/*
 * Builds a player around one clock: PlayerRoot makes it, settings reach it through the provider,
 * and the picture, the controls and the holder's handle use it. Commands go from the handle or the
 * controls to the clock. News comes back the other way, from the clock through an event emitter to
 * listeners added on the handle. The seek bar knows no clock and works from the frame, length and
 * callback it is given.
 */
import {
  type PointerEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react'
import { translate } from '@/base/translate'
import { createPlaybackClock, type PlaybackClock } from './playback-clock'
import {
  CompositionSizeContext,
  PlaybackClockProvider,
  PlayerStateBridge,
  useCompositionSize,
  useIsPlaying,
  usePlaybackClock,
  usePlayerFrame,
  usePlayerState,
} from './player-context'
import { PlayerEventEmitter } from './player-events'
import './player.css'

export { PlaybackClockProvider, useIsPlaying, usePlaybackClock } from './player-context'

interface PlayerRootProps {
  children: ReactNode
  fps: number
  durationInFrames: number
  initialFrame?: number
  initialPlaybackRate?: number
  loop?: boolean
  inFrame?: number | null
  outFrame?: number | null
  onEnded?(): void
}

/** A clock and its state for the views beneath. */
export function PlayerRoot({
  children,
  fps,
  durationInFrames,
  initialFrame,
  initialPlaybackRate = 1,
  loop,
  inFrame = null,
  outFrame = null,
  onEnded,
}: PlayerRootProps) {
  const ended = useRef(onEnded)
  useEffect(() => {
    ended.current = onEnded
  }, [onEnded])
  // Made once for the life of this root. The provider writes later changes of fps, length and loop
  // onto it; the initial frame and rate are read here only.
  const [clock] = useState(() => {
    const own = createPlaybackClock({
      fps,
      durationInFrames,
      initialFrame,
      loop,
      onEnded: () => ended.current?.(),
    })
    own.playbackRate = initialPlaybackRate
    return own
  })
  // The provider is lent this clock and leaves it alone at the end, so it is disposed of here.
  useEffect(() => () => clock.dispose(), [clock])
  return (
    <PlaybackClockProvider clock={clock} fps={fps} durationInFrames={durationInFrames} loop={loop}>
      <PlayerStateBridge inFrame={inFrame} outFrame={outFrame}>
        {children}
      </PlayerStateBridge>
    </PlaybackClockProvider>
  )
}

/** What whoever holds a player may ask of it. */
export interface PlayerHandle
  extends Pick<PlayerEventEmitter, 'addEventListener' | 'removeEventListener'>,
    Pick<PlaybackClock, 'play' | 'pause' | 'seekToFrame'> {
  /**
   * A function, so that a handle kept for long still answers with the frame of the moment.
   */
  getCurrentFrame(): number
  isPlaying(): boolean
}

export interface PlayerProps {
  fps: number
  durationInFrames: number
  width?: number
  height?: number
  initialFrame?: number
  playbackRate?: number
  loop?: boolean
  onEnded?(): void
  /** A button and a seek bar below the picture. */
  controls?: boolean
  /** The picture, which follows the clock. */
  children?: ReactNode
  ref?: Ref<PlayerHandle>
}

export function Player({
  width = 1280,
  height = 720,
  controls = true,
  children,
  ref,
  ...clock
}: PlayerProps) {
  // The rest of the props go on to PlayerRoot as they are, but it takes the rate under another
  // name.
  const { fps, durationInFrames, playbackRate } = clock
  return (
    <div className="quobrix-player">
      <PlayerRoot {...clock} initialPlaybackRate={playbackRate}>
        <CompositionSizeContext value={{ fps, durationInFrames, width, height }}>
          <PlayerView controls={controls} handle={ref}>
            {children}
          </PlayerView>
        </CompositionSizeContext>
      </PlayerRoot>
    </div>
  )
}

export function HeadlessPlayer(props: Omit<PlayerProps, 'controls'>) {
  return <Player {...props} controls={false} />
}

function PlayerView({
  controls,
  handle,
  children,
}: {
  controls: boolean
  handle?: Ref<PlayerHandle>
  children: ReactNode
}) {
  const clock = usePlaybackClock()
  const { width, height } = useCompositionSize()
  // One emitter for the life of the view, so the listeners of a holder outlast its redraws.
  const [events] = useState(() => new PlayerEventEmitter())
  useEffect(() => forwardClockEvents(clock, events), [clock, events])
  // The handle stays the same object while clock and emitter do. Its listeners go to the emitter,
  // whose event names can differ from the clock's, as seeked does from seek.
  useImperativeHandle(
    handle,
    () => ({
      play: () => clock.play(),
      pause: () => clock.pause(),
      seekToFrame: (frame) => clock.seekToFrame(frame),
      getCurrentFrame: () => clock.currentFrame,
      isPlaying: () => clock.isPlaying,
      addEventListener: (name, listener) => events.addEventListener(name, listener),
      removeEventListener: (name, listener) => events.removeEventListener(name, listener),
    }),
    [clock, events],
  )
  return (
    <>
      <div className="quobrix-player-picture" style={{ aspectRatio: `${width} / ${height}` }}>
        {children}
      </div>
      {controls && <PlayerControls />}
    </>
  )
}

function PlayerControls() {
  const clock = usePlaybackClock()
  const { durationInFrames } = useCompositionSize()
  const { setPlaying } = usePlayerState()
  const isPlaying = useIsPlaying()
  return (
    <div className="quobrix-player-controls">
      <button
        type="button"
        aria-label={
          isPlaying
            ? translate('player.pause', { defaultValue: 'Pause' })
            : translate('player.play', { defaultValue: 'Play' })
        }
        onClick={() => setPlaying((playing) => !playing)}
      >
        <svg viewBox="0 0 16 16" width="16" height="16" aria-hidden="true">
          <path d={isPlaying ? 'M4 3h3v10H4zM9 3h3v10H9z' : 'M4.5 2.5 13 8l-8.5 5.5z'} fill="currentColor" />
        </svg>
      </button>
      <PlayerSeekBar
        currentFrame={usePlayerFrame()}
        durationInFrames={durationInFrames}
        seek={(frame) => clock.seekToFrame(frame)}
      />
    </div>
  )
}

export function PlayerSeekBar({
  currentFrame,
  durationInFrames,
  seek,
}: {
  currentFrame: number
  durationInFrames: number
  seek(frame: number): void
}) {
  // Without frames this stays 0 instead of dividing by zero.
  const filled = durationInFrames > 0 ? (currentFrame / durationInFrames) * 100 : 0
  const lastFrame = Math.max(0, durationInFrames - 1)
  const seekTo = ({ currentTarget, clientX }: PointerEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    // A bar without width can give 0 / 0, which is not a number and becomes 0. With 100 frames on
    // a bar 200 wide, a press 50 from the left gives 0.25 and frame 25; the right end gives 100,
    // held to 99.
    const share = Math.max(0, Math.min(1, (clientX - left) / width || 0))
    seek(Math.min(lastFrame, Math.round(share * durationInFrames)))
  }
  return (
    <div
      className="quobrix-player-seek-bar"
      role="slider"
      tabIndex={0}
      aria-label={translate('player.position', { defaultValue: 'Position' })}
      aria-valuemin={0}
      aria-valuemax={lastFrame}
      aria-valuenow={currentFrame}
      onPointerDown={(event) => {
        event.preventDefault()
        event.stopPropagation()
        // Moves go on arriving here when the pointer leaves the bar, until it is released.
        event.currentTarget.setPointerCapture(event.pointerId)
        seekTo(event)
      }}
      onPointerMove={(event) => {
        // The capture marks a drag, so merely hovering over the bar seeks nothing.
        if (event.currentTarget.hasPointerCapture(event.pointerId)) seekTo(event)
      }}
      onKeyDown={({ key }) => {
        // Other keys find nothing here and are left alone. At frame 99 of 100, a step to the right
        // stays at 99.
        const step = { ArrowLeft: -1, ArrowRight: 1 }[key]
        if (step) seek(Math.max(0, Math.min(lastFrame, currentFrame + step)))
      }}
    >
      <div style={{ width: `${filled}%` }} />
    </div>
  )
}

/**
 * Passes each clock event on under the emitter's name for it, with any value read from the clock
 * at that moment. The answered function removes the very functions that were added, and serves as
 * the effect's cleanup.
 */
function forwardClockEvents(clock: PlaybackClock, events: PlayerEventEmitter): () => void {
  const listeners = {
    play: () => events.dispatchPlay(),
    pause: () => events.dispatchPause(),
    seek: () => events.dispatchSeek(clock.currentFrame),
    ratechange: () => events.dispatchRateChange(clock.playbackRate),
    timeupdate: () => events.dispatchEvent('timeupdate', { frame: clock.currentFrame }),
    ended: () => events.dispatchEvent('ended'),
  }
  // Object.entries widens the keys to string; the cast brings the event names back.
  const entries = Object.entries(listeners) as [keyof typeof listeners, () => void][]
  for (const [name, listener] of entries) clock.addEventListener(name, listener)
  return () => {
    for (const [name, listener] of entries) clock.removeEventListener(name, listener)
  }
}
