/*
 * Publishes functions in PreviewCaptureStore that hand out the current frame as a blob, a canvas
 * or raw pixels. A picture comes from the screen's canvas when that shows the film and is good
 * enough for the request, otherwise from a separate renderer that draws the whole frame. Draws
 * wait for each other, and so do blob captures, each in its own queue. The answered function
 * disposes the renderer and empties the store's entries.
 */
import { context2D, downscaleForThumbnail } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { PlaybackStore } from '@/document/core/playback-store'
import { requestPreviewDecode } from '@/media/frames/preview-decodes'
import { editorViewCamera } from '../frame/editor-view'
import { drawnTimeline } from './drawn-timeline'
import { shownFrameOf } from './interaction'
import { type CaptureOptions, PreviewCaptureStore } from './preview-capture-store'
import { shownSourcesAt } from './shown-videos'
import { TimelineRenderer } from './timeline-renderer'

/** px. */
const SMALLEST_SIDE = 2

const log = createLogger('PreviewRenderer')

/** Offers the frame on the screen as a picture of the film, until the answered function takes it back. */
export function publishCaptures(screen: HTMLCanvasElement): () => void {
  /** Draws whole frames beside the preview, whose own picture may be smaller. */
  const renderer = new TimelineRenderer((canvas) => canvas, { useProxyMedia: false })
  let running: { request: string; picture: Promise<Blob | null> } | null = null
  let drawing: Promise<unknown> = Promise.resolve()

  const drawWhole = (): Promise<OffscreenCanvas | null> => {
    // The renderer is shared, so each draw starts after the one before. The frame is read when the
    // turn comes, not when the picture was asked for.
    const picture = drawing.then(async () => {
      const frame = PreviewCaptureStore.getState().displayedFrame ?? shownFrameOf(PlaybackStore.getState())
      const { colorSpace: workingColorSpace } = drawnTimeline()
      const decodes = shownSourcesAt(drawnTimeline(), frame).flatMap(({ src, times }) =>
        times.map((seconds) => requestPreviewDecode(src, seconds, { workingColorSpace })),
      )
      // The sources of the frame are decoded before the draw begins.
      await Promise.all(decodes)
      const drawn = await renderer.draw(frame)
      // Copied before the next draw in the queue can paint over the renderer's canvas.
      return drawn && copyOf(drawn)
    })
    // The queue swallows a failure so that later draws still run, while the caller gets the
    // rejection through picture.
    drawing = picture.catch(() => null)
    return picture
  }
  const shownPicture = () => (PreviewCaptureStore.getState().displayedFrame === null ? null : copyOf(screen))
  // A view of the editor is not what the film shows.
  const isFilmShown = () => editorViewCamera() === undefined
  const filmPicture = async () => (isFilmShown() ? shownPicture() : drawWhole())

  const capture = async (options: CaptureOptions): Promise<Blob | null> => {
    const { format: type = 'image/jpeg', quality = 0.9, fullResolution = false, fresh = false } = options
    try {
      const isLargeEnough = (options.width ?? 0) <= screen.width && (options.height ?? 0) <= screen.height
      const isWhole = screen.width === drawnTimeline().width
      // With a screen of 960 × 540 for a film 1920 wide, a request for a width of 320 is served
      // from the screen, but one for 1280 or for full resolution is drawn anew. The screen's
      // picture is also null while no frame is displayed, which leads to a draw as well.
      const shown =
        !fresh && isFilmShown() && (isWhole || (!fullResolution && isLargeEnough)) ? shownPicture() : null
      const picture = shown ?? (await drawWhole())
      if (!picture) return null
      const size = targetSize(picture, options)
      const isSame = size.width === picture.width && size.height === picture.height
      // Full resolution wins over a width or height in the options.
      const sized =
        fullResolution || isSame
          ? picture
          : downscaleForThumbnail(picture, size.width, size.height, colorSpace())
      return await sized.convertToBlob({ type, quality })
    } catch (error) {
      log.warn('Failed to capture frame:', error)
      return null
    }
  }

  PreviewCaptureStore.setState({
    captureCanvasSource: filmPicture,
    async captureFrameImageData() {
      const picture = await filmPicture()
      return picture && context2D(picture).getImageData(0, 0, picture.width, picture.height)
    },
    /** One at a time: who asks for the same meanwhile gets the same picture, unless it must be newer. */
    async captureFrame(options = {}) {
      const request = JSON.stringify(options)
      // Only the newest request can be shared, and its options must give the same JSON text.
      if (running?.request === request && !options.fresh) return running.picture
      // Waiting on the previous picture is enough for a queue, as capture answers null on failure
      // and so does not reject.
      const picture = Promise.resolve(running?.picture).then(() => capture(options))
      const own = { request, picture }
      running = own
      try {
        return await picture
      } finally {
        // A later request may have taken the place meanwhile, and clearing it would let the next
        // caller run beside it.
        if (running === own) running = null
      }
    },
  })
  return () => {
    renderer.dispose()
    PreviewCaptureStore.setState({
      captureFrame: null,
      captureCanvasSource: null,
      captureFrameImageData: null,
    })
  }
}

function colorSpace(): PredefinedColorSpace {
  return drawnTimeline().colorSpace ?? 'srgb'
}

function targetSize(picture: OffscreenCanvas, { width, height }: CaptureOptions) {
  const side = (length: number) => Math.max(SMALLEST_SIDE, Math.round(length))
  // One given side sets the other: 1920 × 1080 at a width of 320 becomes 320 × 180. When both are
  // given they are used as they are, even if the proportions differ.
  const scale = width ? width / picture.width : height ? height / picture.height : 1
  return { width: side(width ?? picture.width * scale), height: side(height ?? picture.height * scale) }
}

function copyOf(picture: HTMLCanvasElement | OffscreenCanvas): OffscreenCanvas {
  const copy = new OffscreenCanvas(picture.width, picture.height)
  context2D(copy, { colorSpace: colorSpace() }).drawImage(picture, 0, 0)
  return copy
}
