import { type PointerEvent, type ReactNode, useLayoutEffect } from 'react'
import { parentOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { movesBetweenFrames, playheadFrameNow } from '@/editing/interaction/playhead'
import { paintFrameRuler } from '../ruler/frame-ruler'
import { startFrameEdgeScroll } from './edge-auto-scroll'
import type { FrameScale } from './frame-scale'
import { useScrubQueue } from './scrubbing'
import { onThemeChange } from './theme-changes'

interface FrameRulerProps {
  scale: FrameScale
  /** Takes the playhead to a frame of the scale. */
  onSeek(frame: number): void
  children?: ReactNode
}

/** Over the lanes of a scale; a press takes the playhead there. */
export function FrameRuler({ scale, onSeek, children }: FrameRulerProps) {
  const canvas = useElement<HTMLCanvasElement>()
  const scrub = useScrubQueue(onSeek)
  useLayoutEffect(() => attachRulerCanvas(canvas.current, scale), [scale])

  const startScrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const ruler = press.currentTarget
    const { isPlaying, pause, play } = PlaybackStore.getState()
    if (isPlaying) pause()
    const frameAt = (clientX: number) => scale.xToFrame(clientX - ruler.getBoundingClientRect().left)
    const follow = ({ clientX }: globalThis.PointerEvent) => {
      const { fps } = useTimelineStore.getState()
      scrub.queueScrub({
        frame: frameAt(clientX),
        pointerX: clientX,
        pixelsPerSecond: scale.pixelsPerFrame() * fps,
      })
    }
    const edges = startFrameEdgeScroll(scale, ruler, follow)
    scrub.startScrub({ pointerX: press.clientX, frame: frameAt(press.clientX) })
    startPointerDrag(press, {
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
      {children}
    </div>
  )
}

function attachRulerCanvas(canvas: HTMLCanvasElement, scale: FrameScale): () => void {
  const { store, frameToX, pixelsPerFrame } = scale
  const paint = () => {
    const { fps } = useTimelineStore.getState()
    paintFrameRuler({
      canvas,
      scrollLeft: -frameToX(0),
      viewportWidth: store.getState().width,
      canvasHeight: parentOf(canvas).clientHeight,
      pixelsPerSecond: pixelsPerFrame() * fps,
      fps,
    })
  }
  const sizes = new ResizeObserver(([entry]) => {
    if (entry) store.setState({ width: entry.contentRect.width })
  })
  sizes.observe(parentOf(canvas))
  store.setState({ width: parentOf(canvas).clientWidth })
  paint()
  const releases = [store.subscribe(paint), onThemeChange(paint)]
  return () => {
    sizes.disconnect()
    for (const release of releases) release()
  }
}

/**
 * Keeps the line at the playhead, between wide frames too while playing. `from` is the timeline's frame at which the
 * scale begins. The answer ends it.
 */
export function attachScalePlayhead(line: HTMLElement, scale: FrameScale, from = 0): () => void {
  let request = 0
  const place = () => {
    const x = scale.frameToX(playheadFrameNow() - from)
    line.hidden = x < 0 || x > scale.store.getState().width
    line.style.transform = `translateX(${Math.round(x)}px)`
  }
  const follow = () => {
    place()
    request = movesBetweenFrames(scale.pixelsPerFrame()) ? requestAnimationFrame(follow) : 0
  }
  follow()
  const releases = [
    scale.store.subscribe(place),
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
