/*
 * Draws the ruler of the clip's own time and moves the playhead while it is pressed and dragged.
 * Pointer positions become clip frames through the editor's view, pass through the scrub queue and
 * reach the playback store as timeline frames. The canvas is repainted when the view or the theme
 * changes. The playhead line is kept in place separately, by an animation loop during playback and
 * by store changes otherwise.
 */
import { type PointerEvent, useLayoutEffect, useRef } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { playheadFrameNow } from '@/editing/interaction/playhead'
import { paintFrameRuler } from '../ruler/frame-ruler'
import { startFrameEdgeScroll } from './edge-auto-scroll'
import { frameToX, KeyframeViewStore, pixelsPerFrame, xToFrame } from './editor-view'
import { clampFrame } from './key-moves'
import type { KeySheet } from './key-sheet'
import { useScrubQueue } from './scrubbing'
import { onThemeChange } from './theme-changes'
import { TimingStrip } from './timing-strip'

/** The clip's own time; a press takes the playhead there. */
export function EditorRuler({ sheet }: { sheet: KeySheet }) {
  const { item } = sheet
  const canvas = useRef<HTMLCanvasElement>(null)
  const scrub = useScrubQueue((frame) => seekToClipFrame(item, frame))
  // Attaches once per mount; the function it returns is the effect's cleanup. A layout effect has
  // the ruler painted before the browser first shows it.
  useLayoutEffect(() => attachFrameRuler(canvas.current!), [])

  const startScrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const ruler = press.currentTarget
    // Whether playback ran is read at the press, before pausing. The leave handler needs this
    // earlier answer, since by then the store says paused.
    const { isPlaying, pause, play } = PlaybackStore.getState()
    if (isPlaying) pause()
    const frameAt = (clientX: number) => xToFrame(clientX - ruler.getBoundingClientRect().left)
    const follow = ({ clientX }: globalThis.PointerEvent) => {
      const { fps } = useTimelineStore.getState()
      scrub.queueScrub({
        frame: frameAt(clientX),
        pointerX: clientX,
        pixelsPerSecond: pixelsPerFrame() * fps,
      })
    }
    const edges = startFrameEdgeScroll(ruler, follow)
    scrub.startScrub({ pointerX: press.clientX, frame: frameAt(press.clientX) })
    startTimelineDrag(press.pointerId, {
      move(event) {
        follow(event)
        edges.follow(event)
      },
      end: () => scrub.flushPendingScrub(true),
      leave() {
        edges.stop()
        scrub.cancelPendingScrub()
        if (isPlaying) play()
      },
    })
  }
  return (
    <div className="quobrix-keyframe-ruler" onPointerDown={startScrub}>
      <canvas ref={canvas} />
      <TimingStrip sheet={sheet} />
    </div>
  )
}

/**
 * The clip frame is clamped against the clip's length before the clip's start is added. In a clip
 * that starts at 100, frame 10 seeks to 110.
 */
function seekToClipFrame(item: TimelineItem, frame: number): void {
  PlaybackStore.getState().setCurrentFrame(item.from + clampFrame(frame, item.durationInFrames))
}

function attachFrameRuler(canvas: HTMLCanvasElement): () => void {
  const paint = () => {
    const { width } = KeyframeViewStore.getState()
    const { fps } = useTimelineStore.getState()
    paintFrameRuler({
      canvas,
      scrollLeft: -frameToX(0),
      viewportWidth: width,
      canvasHeight: canvas.parentElement!.clientHeight,
      pixelsPerSecond: pixelsPerFrame() * fps,
      fps,
    })
  }
  // The width goes into the view store rather than straight to the canvas, so the subscription
  // below repaints and other readers of the view see the same width.
  const sizes = new ResizeObserver(([entry]) => {
    if (entry) KeyframeViewStore.setState({ width: entry.contentRect.width })
  })
  sizes.observe(canvas.parentElement!)
  // The observer reports later, so the width is set here for the first paint to use. Subscribing
  // after that paint keeps this write from painting a second time.
  KeyframeViewStore.setState({ width: canvas.parentElement!.clientWidth })
  paint()
  const releases = [KeyframeViewStore.subscribe(paint), onThemeChange(paint)]
  return () => {
    sizes.disconnect()
    for (const release of releases) release()
  }
}

/** Keeps the line at the playhead, between whole frames too while playing. The answer ends it. */
export function attachEditorPlayhead(line: HTMLElement, item: TimelineItem): () => void {
  // Zero means that no animation frame is pending. The store subscription relies on this to avoid
  // starting a second loop.
  let request = 0
  const place = () => {
    // The view counts in clip frames: with the playhead at 130 and a clip from 100, the line
    // stands at frame 30. Outside the visible width it is hidden.
    const x = frameToX(playheadFrameNow() - item.from)
    line.hidden = x < 0 || x > KeyframeViewStore.getState().width
    line.style.transform = `translateX(${Math.round(x)}px)`
  }
  const follow = () => {
    place()
    // While playing, each frame asks for the next. Once paused, the loop places the line a last
    // time and resets the request, so later seeks can call it again.
    request = PlaybackStore.getState().isPlaying ? requestAnimationFrame(follow) : 0
  }
  follow()
  const releases = [
    KeyframeViewStore.subscribe(place),
    PlaybackStore.subscribe((state, previous) => {
      const isMoved = state.currentFrame !== previous.currentFrame || state.isPlaying !== previous.isPlaying
      if (isMoved && !request) follow()
    }),
  ]
  return () => {
    cancelAnimationFrame(request)
    for (const release of releases) release()
  }
}
