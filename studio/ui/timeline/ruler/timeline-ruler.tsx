/*
 * Draws the ruler of the timeline with its in and out range and its markers, and scrubs the
 * playhead when pressed. Ticks and labels are not rendered here: the element behind scaleRef is
 * left empty for whoever holds the ref. Scrubbing writes straight to PlaybackStore, so a move
 * renders nothing in this component.
 */
import './timeline-ruler.css'
import type { PointerEvent as ReactPointerEvent, Ref } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { MarkerFlags } from '../markers/marker-flags'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { contentLayer, playheadFrameAt } from '../viewport/timeline-view'
import { endScrubSound, hearFrame } from './scrub-sound'

export function TimelineRuler({ scaleRef }: { scaleRef: Ref<HTMLDivElement> }) {
  return (
    <div className="quobrix-timeline-ruler" data-timeline-ruler="" onPointerDown={startScrub}>
      <div className="quobrix-ruler-scale" ref={scaleRef} aria-hidden="true" />
      <div className="quobrix-ruler-content" ref={contentLayer}>
        <InOutRange />
        <MarkerFlags />
      </div>
    </div>
  )
}

/** With one point set, the other is the first or the last frame. */
function InOutRange() {
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const end = useStore(ItemsStore, (state) => state.maxItemEndFrame)
  if (inPoint === null && outPoint === null) return null
  const from = inPoint ?? 0
  // Never before the start, so the width cannot be negative. An in point of 30 alone with an end
  // of 300 gives 30 to 300; an in point of 200 with an end of 120 gives a width of 0.
  const until = Math.max(from, outPoint ?? end)
  // Places are frames times a style variable, so a change of that variable moves the range without
  // a new render.
  return (
    <div
      className="quobrix-in-out-range"
      data-has-in={inPoint !== null}
      data-has-out={outPoint !== null}
      style={{
        left: `calc(${from} * var(--timeline-percent-per-frame))`,
        width: `calc(${until - from} * var(--timeline-percent-per-frame))`,
      }}
    />
  )
}

/** The playhead goes with the pointer; what was playing goes on from there. */
function startScrub(press: ReactPointerEvent): void {
  // Only the main button scrubs.
  if (press.button !== 0) return
  const { isPlaying, playbackRate, pause } = PlaybackStore.getState()
  if (isPlaying) {
    // Stored only if it was playing, which is how leave knows whether to play again.
    PlaybackStore.setState({ playbackScrubResumeTransport: { playbackRate } })
    pause()
  }
  const scrub = ({ clientX }: { clientX: number }) => {
    const frame = playheadFrameAt(clientX)
    // Without this each small move within a frame would tell all listeners of the store again.
    if (frame === PlaybackStore.getState().previewFrame) return
    // A preview frame tells the player that it is scrubbed.
    PlaybackStore.setState({ currentFrame: frame, previewFrame: frame, previewItemId: null })
    void hearFrame(frame)
  }
  const edges = startEdgeScroll(scrub)
  // The press alone already moves the playhead, even if no move follows.
  scrub(press)
  startPointerDrag(press, {
    move(event) {
      scrub(event)
      edges.follow(event)
    },
    leave() {
      edges.stop()
      endScrubSound()
      PlaybackStore.getState().setPreviewFrame(null)
      if (!PlaybackStore.getState().playbackScrubResumeTransport) return
      // Cleared before playing, so that a later scrub from a pause does not start playback.
      PlaybackStore.setState({ playbackScrubResumeTransport: null })
      PlaybackStore.getState().play()
    },
  })
}
