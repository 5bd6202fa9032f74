/*
 * Shows the open medium with a player of its own and lets keys, pointer, buttons and drags work on
 * it. The media id in the store picks the medium, whose timing sets up a clock that context hands
 * to the picture, scrub bar and controls. The clock holds the position, while the marks and a
 * frame still to be shown live in the store, within reach of code outside the monitor. An effect
 * ties the clock to the monitor's store and the timeline's playback, and its cleanup has to undo
 * this before the next player connects.
 */
import './source-monitor.css'
import { type DragEvent, type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { setMediaDragPayload } from '@/editing/interaction/media-drag'
import type { PlaybackClock } from '@/render/preview/playback-clock'
import { PlaybackClockProvider, usePlaybackClock } from '@/render/preview/player-context'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { IconButton } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { toDraggedAsset } from '../media/media-drag-out'
import { mediaIconOf } from '../media/media-kinds'
import { toDroppedMedia } from '../media/place-at-playhead'
import { onClock, useEachFrame } from './follow-clock'
import { SourceControls } from './source-controls'
import { FALLBACK_SOURCE_FPS, type SourceTiming, sourceTimingOf } from './source-timing'
import { goToSourceFrame, runSourceHotkey } from './source-transport'
import { SourceView } from './source-view'

/** The medium that is open beside the timeline: played, marked and taken over from here. */
export function SourceMonitor() {
  const mediaId = useStore(SourceMonitorStore, (state) => state.mediaId)
  const media = useMediaMetadataById(mediaId ?? undefined)
  const projectFps = useStore(useTimelineStore, (state) => state.fps)
  if (!media) return null
  const timing = sourceTimingOf(media, projectFps)
  // The key gives each medium a fresh player: another id mounts everything below anew, so no
  // position or effect carries over. A medium without timing still gets a clock, of one frame,
  // because OpenSource reads one from context.
  return (
    <PlaybackClockProvider
      key={media.id}
      fps={timing?.fps ?? projectFps}
      durationInFrames={timing?.frames ?? 1}
    >
      <OpenSource media={media} timing={timing} />
    </PlaybackClockProvider>
  )
}

/**
 * Apart from SourceMonitor because the clock can only be read below the provider that is rendered
 * there. Without timing the keys, drags, scrub bar and controls fall away; the title, the close
 * button and the view stay.
 */
function OpenSource({ media, timing }: { media: MediaMetadata; timing: SourceTiming | null }) {
  const translate = useTranslate()
  const clock = usePlaybackClock()
  const Icon = mediaIconOf(media.mimeType)
  useEffect(() => connectPlayer(clock, media.id), [clock, media.id])

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    // What the keyboard has reached is pressed by these two.
    const isPress = event.key === ' ' || event.key === 'Enter'
    if (!timing || (isPress && event.target instanceof HTMLButtonElement)) return
    // Only a press that ran a command loses its default; any other is left to the browser.
    if (runSourceHotkey(event.nativeEvent, clock)) event.preventDefault()
  }
  /** After a click on one of its buttons the keys still mean the monitor. */
  const keepFocus = ({ detail, currentTarget }: MouseEvent<HTMLElement>) => {
    // A click that the keyboard makes on a button has a detail of 0, and then the focus stays on
    // that button.
    if (detail > 0) currentTarget.focus()
  }
  // Spread over both the header and the picture. When timing is null so is this, and spreading
  // null adds nothing.
  const dragHandlers = timing && {
    draggable: true,
    onDragStart: (event: DragEvent) => startRangeDrag(event, media),
    // The drag's end is reported after a drop as well as after a cancelled drag, so the payload
    // does not outlive either.
    onDragEnd: () => setMediaDragPayload(null),
  }
  return (
    <section
      className="quobrix-source-monitor"
      aria-label={translate('preview.source.label')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: its keys work while it has the focus
      tabIndex={0}
      onKeyDown={pressKey}
      onClick={keepFocus}
    >
      <header {...dragHandlers}>
        <Icon size={12} />
        <h3 dir="auto" data-tooltip="">
          {media.fileName}
        </h3>
        <IconButton
          icon={CloseIcon}
          label={translate('common.close')}
          onClick={() => SourceMonitorStore.getState().setMediaId(null)}
        />
      </header>
      {/* On a waveform the pointer moves the playhead. */}
      <div
        className="quobrix-source-picture"
        {...(kindOfMimeType(media.mimeType) !== 'audio' && dragHandlers)}
      >
        <SourceView media={media} />
      </div>
      {timing && (
        <>
          <SourceScrubBar frames={timing.frames} />
          <SourceControls media={media} timing={timing} />
        </>
      )}
    </section>
  )
}

/** Others may move the player through its store. Only one of source and timeline plays. */
function connectPlayer(clock: PlaybackClock, mediaId: string): () => void {
  // Asks the store on each call, since by the time of the cleanup it may already name another
  // medium.
  const isOpen = () => SourceMonitorStore.getState().mediaId === mediaId
  const goToPending = () => {
    const { pendingSeekFrame, setPendingSeekFrame } = SourceMonitorStore.getState()
    // It may be meant for the next medium, whose player is not there yet.
    if (pendingSeekFrame === null || !isOpen()) return
    goToSourceFrame(clock, pendingSeekFrame)
    // Cleared once it is used; otherwise each later change in the store would pull the player back
    // to this frame.
    setPendingSeekFrame(null)
  }
  SourceMonitorStore.setState({
    playerMethods: {
      play: () => clock.play(),
      pause: () => clock.pause(),
      seek: (frame) => clock.seekToFrame(frame),
    },
  })
  // A subscription reports only later changes, so a frame that was asked for before this player
  // existed is fetched here once.
  goToPending()
  // The two rules on playing point opposite ways: a playing timeline pauses the clock, and a clock
  // that starts pauses the timeline. They cannot chase each other, because each reacts to playing
  // and answers with a pause.
  const releases = [
    SourceMonitorStore.subscribe(goToPending),
    PlaybackStore.subscribe(({ isPlaying }) => isPlaying && clock.pause()),
    onClock(clock, ['play'], () => PlaybackStore.getState().pause()),
  ]
  // The subscriptions must go first: goToPending would otherwise take the frame that is stored
  // below and clear it again. The frame is stored only if this medium is still the open one, say
  // 12 for a monitor hidden at frame 12. If another has been opened, a pending frame may belong to
  // that one and stays untouched.
  return () => {
    for (const release of releases) release()
    clock.pause()
    // Hidden for a while, it comes back where it was.
    SourceMonitorStore.setState({
      playerMethods: null,
      ...(isOpen() && { pendingSeekFrame: clock.currentFrame }),
    })
  }
}

/** The marked range on its way to the timeline. */
function startRangeDrag({ dataTransfer }: DragEvent, media: MediaMetadata): void {
  // Marks are frames of the source with the end left out, so 10 and 15 stand for frames 10 to 14.
  // The fallback rate is the one sourceTimingOf counts with, so the numbers keep their meaning for
  // a sound.
  const { inPoint, outPoint } = SourceMonitorStore.getState()
  const range = {
    sourceStart: inPoint ?? undefined,
    sourceEnd: outPoint ?? undefined,
    fallbackSourceFps: FALLBACK_SOURCE_FPS,
  }
  dataTransfer.effectAllowed = 'copy'
  dataTransfer.setData('application/json', JSON.stringify({ type: 'media-item', ...toDraggedAsset(media) }))
  // The transfer data above names the medium without its range; the marks travel only in this
  // payload.
  setMediaDragPayload({
    type: 'media-items',
    items: toDroppedMedia([media]).map((dropped) => ({ ...dropped, range })),
  })
}

/** The length of the medium with its marked range. The monitor's keys move the playhead. */
function SourceScrubBar({ frames }: { frames: number }) {
  const translate = useTranslate()
  const clock = usePlaybackClock()
  const bar = useElement<HTMLDivElement>()
  const playhead = useElement<HTMLSpanElement>()
  const { inPoint, outPoint } = useStore(SourceMonitorStore, (state) => state)
  // A missing mark falls back to that end of the medium, so with only an in point the range runs
  // to the last frame.
  const [start, end] = [inPoint ?? 0, outPoint ?? frames]
  const percent = (frame: number) => `${(100 * frame) / frames}%`

  // Written straight into the elements, so a new frame needs no render here. The constant value in
  // the markup does not undo it, as React leaves a prop alone that has not changed.
  useEachFrame((frame) => {
    bar.current.ariaValueNow = String(frame)
    playhead.current.style.left = percent(frame)
  })
  const scrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const { left, width } = press.currentTarget.getBoundingClientRect()
    const goTo = ({ clientX }: { clientX: number }) =>
      goToSourceFrame(clock, Math.floor(((clientX - left) / width) * frames))
    // The press itself already seeks, so a click without any movement works too.
    goTo(press)
    startPointerDrag(press, { holder: press.currentTarget, move: goTo })
  }
  return (
    <div
      ref={bar}
      className="quobrix-source-scrub-bar"
      role="slider"
      tabIndex={0}
      aria-label={translate('player.position')}
      aria-valuemin={0}
      aria-valuemax={frames - 1}
      aria-valuenow={0}
      onPointerDown={scrub}
    >
      <span
        className="quobrix-source-range"
        data-marked={inPoint !== null || outPoint !== null || undefined}
        style={{ left: percent(start), width: percent(end - start) }}
      />
      <span ref={playhead} className="quobrix-source-playhead" />
    </div>
  )
}
