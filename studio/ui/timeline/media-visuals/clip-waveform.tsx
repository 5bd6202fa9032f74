/*
 * Shows the sound of a clip on a windowed canvas and loads it in stages. The first paint supplies
 * the window for a single load: a long clip gets a coarse overview or just the range in view, and
 * the whole waveform follows. Results of the load and of the subscription both pass through one
 * function, which stores them in a ref and repaints. That ref belongs to the component and
 * outlives the attachments that each edit of the clip replaces.
 */
import { type RefObject, useEffect, useRef } from 'react'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { mapTuple } from '@/base/map-tuple'
import { useElement } from '@/base/use-element'
import type { TimelineItem } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { resolveAudioSource } from '@/media/waveform/view-bindings'
import { waveformService } from '@/media/waveform/waveform-service'
import { waveformColor } from '../clips/canvas-theme'
import { type PlayedSource, paintWaveform, playedSourceOf } from './clip-painting'
import './media-visuals.css'
import { type CanvasWindow, registerWindowedCanvas, repaintCanvas } from './windowed-canvas'

const OVERSCAN_PX = 600
/** A longer sound shows what is in view before all of it is read. */
const LONG_SECONDS = 60
/** A clip in view up to this share is drawn from its coarse overview first. */
const WHOLE_SHARE = 0.9

const log = createLogger('ClipWaveform')

/** The sound of a clip over the whole of its parent, which must be positioned. */
export function ClipWaveform({ item, fps }: { item: TimelineItem; fps: number }) {
  // The key gives another medium a new component, so that the waveform kept in the ref never shows
  // for the wrong sound.
  return item.mediaId ? (
    <MediaWaveform key={item.mediaId} item={item} fps={fps} mediaId={item.mediaId} />
  ) : null
}

function MediaWaveform({ item, fps, mediaId }: { item: TimelineItem; fps: number; mediaId: string }) {
  const canvas = useElement<HTMLCanvasElement>()
  /** Stays while the clip is edited, so that it never flickers. */
  const waveform = useRef<CachedWaveform | null>(null)
  const { blobUrl, audioCodecSupported } = resolveAudioSource(mediaId, true)
  // A sound without a supported codec gets no painter, and its canvas stays blank.
  const src = audioCodecSupported ? blobUrl : null
  useEffect(() => {
    if (!src) return undefined
    return attachWaveform(canvas.current, waveform, { mediaId, src, played: playedSourceOf(item, fps) })
  }, [item, fps, mediaId, src])
  return <canvas className="quobrix-clip-visual quobrix-clip-waveform" ref={canvas} />
}

function attachWaveform(
  canvas: HTMLCanvasElement,
  shown: RefObject<CachedWaveform | null>,
  { mediaId, src, played }: { mediaId: string; src: string; played: PlayedSource },
): () => void {
  let hasAsked = false

  const show = (next: CachedWaveform | null) => {
    // Null comes from a failed overview. A partial waveform that arrives late must not replace the
    // complete one.
    if (!next || (shown.current?.isComplete && !next.isComplete)) return
    shown.current = next
    repaintCanvas(canvas)
  }
  const load = async (window: CanvasWindow) => {
    const { start, end } = secondsInView(played, window)
    const length = played.effectiveEnd - played.effectiveStart
    // Of 100 s, 95 in view take the overview and 20 in view take the range.
    if (length > LONG_SECONDS && end - start > WHOLE_SHARE * length) {
      // The whole waveform comes all the same.
      show(await waveformService.prepareOverviewWaveform(mediaId, src).catch(() => null))
    } else if (length > LONG_SECONDS) {
      const { pixelsPerSecond } = window
      show(await waveformService.prepareVisibleWaveformRange(mediaId, src, start, end, pixelsPerSecond))
    }
    show(await waveformService.getWaveform(mediaId, src))
  }
  const releases = [
    waveformService.subscribe(mediaId, show),
    registerWindowedCanvas(canvas, OVERSCAN_PX, (context, window) => {
      context.fillStyle = waveformColor(canvas)
      if (shown.current) paintWaveform(context, shown.current, played, window)
      if (hasAsked) return
      // Set before the load starts, because its results repaint the canvas and would otherwise
      // start another.
      hasAsked = true
      load(window).catch((error) => {
        if (!isAbortError(error)) log.warn(`Could not load the waveform of ${mediaId}`, error)
      })
    }),
  ]
  return () => {
    for (const release of releases) release()
  }
}

function secondsInView(
  { effectiveStart, effectiveEnd, speed, isReversed }: PlayedSource,
  { visibleStartPx, visibleEndPx, pixelsPerSecond }: CanvasWindow,
): { start: number; end: number } {
  // Source seconds from the clip's start: 200 px at 100 px a second and speed 2 are 4 s.
  const [near, far] = mapTuple([visibleStartPx, visibleEndPx], (x) => (x / pixelsPerSecond) * speed)
  // Backwards, the far edge plays the earlier sound: with an end of 50 s and edges at 0 and 7 s,
  // the range is 43 to 50, so start stays below end.
  return isReversed
    ? { start: effectiveEnd - far, end: effectiveEnd - near }
    : { start: effectiveStart + near, end: effectiveStart + far }
}
