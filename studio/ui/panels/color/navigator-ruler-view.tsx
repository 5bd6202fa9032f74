/*
 * Shows the timeline squeezed into the available width, with markers, the range from in to out
 * point and a playhead, and seeks on a press or drag. Markers and range get their places as ratios
 * from the ruler model and become CSS percentages, so they follow a resize by themselves. The
 * canvas and the playhead need pixels and are redone by resize observers. A scrub writes the frame
 * to the playback store through a queue, and the playhead picks it up from there by its own
 * subscription, without a render.
 */
import { type PointerEvent, useEffect, useMemo } from 'react'
import { clampUnit } from '@/base/clamp'
import { parentOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { useRafQueue } from '@/ui/timeline/keyframes/scrubbing'
import { paintFrameRuler } from '@/ui/timeline/ruler/frame-ruler'
import { navigatorRulerModel } from './navigator-ruler'

/** A short timeline is laid out as if it had as many frames. */
const SHORTEST_RULER = 300

interface NavigatorPlayheadProps {
  /** px before the first frame. */
  labelWidth: number
  maxFrame: number
}

/** px; the flag of the playhead needs room at the first frame. */
const INSET = 8

/** The whole timeline on one line; a press or a drag moves the playhead. */
export function NavigatorRuler() {
  const canvas = useElement<HTMLCanvasElement>()
  const { markers, inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const endFrame = useStore(ItemsStore, (state) => state.maxItemEndFrame)
  const fps = useStore(useTimelineStore, (state) => state.fps)
  // The end is raised to 300 frames at least, so a timeline of 90 frames takes up the first 30 %
  // of the ruler.
  const { maxFrame, ioRange, ...ruler } = useMemo(
    () => navigatorRulerModel(markers, inPoint, outPoint, Math.max(SHORTEST_RULER, endFrame)),
    [markers, inPoint, outPoint, endFrame],
  )
  const { queue, flushNow } = useRafQueue(PlaybackStore.getState().setCurrentFrame)

  useEffect(() => {
    const surface = canvas.current
    const place = parentOf(surface)
    const paint = () => {
      const viewportWidth = place.clientWidth
      // Chosen so that the whole length fits: 600 px for 300 frames are 2 px a frame, at 30 fps 60
      // px a second.
      const pixelsPerSecond = (viewportWidth / maxFrame) * fps
      paintFrameRuler({
        canvas: surface,
        viewportWidth,
        pixelsPerSecond,
        fps,
        scrollLeft: 0,
        canvasHeight: place.clientHeight,
      })
    }
    // An observer also reports once when observation starts, and that makes the first paint.
    const observer = new ResizeObserver(paint)
    observer.observe(place)
    return () => observer.disconnect()
  }, [maxFrame, fps])

  const scrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    // Measured on the canvas, which begins after the inset, and once per press: the whole drag
    // uses this rectangle.
    const { left, width } = canvas.current.getBoundingClientRect()
    const move = ({ clientX }: { clientX: number }) => {
      const share = clampUnit((clientX - left) / width)
      // The ruler may reach beyond the content. With an end frame of 90 on a ruler of 300, a press
      // in the middle asks for 150 and gets 89; an empty timeline gives 0.
      queue(Math.min(Math.max(0, endFrame - 1), Math.round(share * maxFrame)))
    }
    PlaybackStore.getState().pause()
    // The playhead prefers the preview frame to the current one, so a leftover preview frame would
    // hide the scrubbing.
    PlaybackStore.getState().setPreviewFrame(null)
    // Makes a press without any movement seek as well.
    move(press)
    // A cancelled drag ends like a finished one; nothing takes the playhead back to where it
    // started.
    startPointerDrag(press, { holder: press.currentTarget, move, end: flushNow, cancel: flushNow })
  }

  return (
    <div className="quobrix-navigator-ruler" onPointerDown={scrub}>
      <div style={{ marginInlineStart: INSET }}>
        <canvas ref={canvas} />
        {ioRange && (
          <span
            className="quobrix-navigator-range"
            style={{
              left: `${100 * ioRange.startRatio}%`,
              right: `${100 * (1 - ioRange.endRatio)}%`,
            }}
          />
        )}
        {ruler.markers.map(({ id, positionRatio, color, label }) => (
          <b key={id} style={{ left: `${100 * positionRatio}%`, background: color }} data-tooltip={label} />
        ))}
      </div>
      <NavigatorPlayhead labelWidth={INSET} maxFrame={maxFrame} />
    </div>
  )
}

/** Moves with every frame that plays, so it moves itself. */
function NavigatorPlayhead({ labelWidth, maxFrame }: NavigatorPlayheadProps) {
  const line = useElement<HTMLElement>()
  useEffect(() => {
    const { style } = line.current
    const container = parentOf(line.current)
    // Kept between calls and read anew on a resize, so that following playback does not need a
    // layout read for each frame.
    let { clientWidth } = container
    const place = () => {
      const { previewFrame, currentFrame } = PlaybackStore.getState()
      const frame = previewFrame ?? currentFrame
      // `frame + 1` keeps the share below 1 for a frame past the end: 449 on a ruler of 300 gives
      // 449 / 450. Within the ruler, frame 150 of 300 gives 0.5, which in a 608 px container with
      // an 8 px label is x = 308.
      const share = clampUnit(frame / Math.max(SHORTEST_RULER, maxFrame, frame + 1))
      const x = Math.round(labelWidth + Math.max(0, clientWidth - labelWidth) * share)
      style.transform = `translateX(${x}px)`
    }
    const observer = new ResizeObserver(() => {
      clientWidth = container.clientWidth
      place()
    })
    observer.observe(container)
    place()
    const stopFollowing = PlaybackStore.subscribe(place)
    return () => {
      observer.disconnect()
      stopFollowing()
    }
  }, [labelWidth, maxFrame])
  return <i ref={line} className="quobrix-navigator-playhead" aria-hidden="true" />
}
