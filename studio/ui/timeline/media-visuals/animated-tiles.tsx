/*
 * Draws the frames of an animated picture side by side along its timeline clip. The mime type
 * first rules out pictures that can't move, and a WebP is fetched and inspected before it counts
 * as animated. Once the format is known, frames are extracted and a painter is registered for the
 * canvas. That painter reads the newest frames through a ref, so arriving frames need a repaint
 * but no new registration.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import type { ImageItem } from '@/document/records'
import { useClipVisibleWindow } from '@/editing/interaction/viewport'
import { isAnimatedWebp } from '@/render/frame/picture-files'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { MOVING_PICTURES } from '@/storage/library/media-types'
import { useMediaUrl } from '@/ui/panels/source/use-media-url'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { type AnimationFormat, extractAnimatedImageFrames as useAnimatedImageFrames } from './animated-frames'
import './media-visuals.css'
import { registerWindowedCanvas, repaintCanvas } from './windowed-canvas'

interface AnimatedTilesProps {
  item: ImageItem
  mediaId: string
  fps: number
}

const OVERSCAN_PX = 600

const log = createLogger('AnimatedTiles')

/** The moments of an animated picture along its clip; nothing for a picture that stands still. */
export function AnimatedTiles(props: AnimatedTilesProps) {
  const { mimeType = '' } = useMediaMetadataById(props.mediaId) ?? {}
  const mayMove = mimeType === 'image/webp' || MOVING_PICTURES.has(mimeType)
  return mayMove && <MovingTiles {...props} mimeType={mimeType} />
}

function MovingTiles({ item, mediaId, fps, mimeType }: AnimatedTilesProps & { mimeType: string }) {
  const src = useMediaUrl(mediaId)
  const { from, durationInFrames, speed = 1, sourceStart = 0, sourceFps = fps } = item
  // Seconds into the source: a sourceStart of 45 at 30 fps begins at 1.5 s.
  const begin = sourceStart / sourceFps
  const canvas = useElement<HTMLCanvasElement>()
  const pixelsPerFrame = useContentPixelsPerSecond() / fps
  const { isVisible } = useClipVisibleWindow(from * pixelsPerFrame, durationInFrames * pixelsPerFrame)
  const format = useAnimationFormat(src, mimeType, isVisible)
  const animation = useAnimatedImageFrames({
    mediaId,
    blobUrl: src,
    isVisible,
    enabled: format !== null,
    format: format ?? undefined,
  })
  const shown = useRef(animation)
  // Without a dependency list this runs after each render, so frames that a render brought are
  // painted at once. Being a layout effect, it sets the ref before the effect below registers the
  // painter.
  useLayoutEffect(() => {
    shown.current = animation
    if (canvas.current) repaintCanvas(canvas.current)
  })
  useEffect(() => {
    if (!format) return undefined
    return registerWindowedCanvas(canvas.current, OVERSCAN_PX, (context, window) => {
      const first = shown.current.frames?.[0]
      if (!first) return
      const { visibleStartPx, visibleEndPx, height, pixelsPerSecond } = window
      // Keeps the picture's aspect: 200 by 100 in a height of 50 gives 100 px. At least 1, or the
      // loop below would never advance.
      const width = Math.max(1, Math.round((height * first.width) / first.height))
      // Starting on a multiple of the width keeps tiles in place while the window moves: with 80
      // px tiles, a window from 200 starts at 160.
      for (let x = Math.floor(visibleStartPx / width) * width; x < visibleEndPx; x += width) {
        // In milliseconds: x = 300 at 100 px a second, speed 2 and begin 1.5 asks for 7,500.
        const picture = shown.current.getFrameAtTime(((x / pixelsPerSecond) * speed + begin) * 1000)
        if (picture) context.drawImage(picture, x, 0, width, height)
      }
    })
  }, [format, speed, begin])
  return format && <canvas className="quobrix-clip-visual" ref={canvas} />
}

/** Of a WebP only the file itself tells whether it is animated; it is asked once its clip comes into view. */
function useAnimationFormat(
  src: string | null,
  mimeType: string,
  isVisible: boolean,
): AnimationFormat | null {
  // Holds the URL instead of a flag, so that the answer for an earlier source doesn't count for
  // the next one.
  const [animatedSrc, setAnimatedSrc] = useState<string | null>(null)
  const isAsked = mimeType === 'image/webp' && isVisible
  useEffect(() => {
    if (!isAsked || !src) return undefined
    const stop = new AbortController()
    fetch(src, { signal: stop.signal })
      .then(async (response) => isAnimatedWebp(await response.blob()))
      .then(
        (isAnimated) => isAnimated && setAnimatedSrc(src),
        (error) => stop.signal.aborted || log.debug('A picture could not be read', error),
      )
    return () => stop.abort()
  }, [src, isAsked])
  if (mimeType === 'image/gif') return 'gif'
  if (mimeType === 'image/apng') return 'png'
  return src && animatedSrc === src ? 'webp' : null
}
