/*
 * Takes pictures of a video at the asked indices, each used as a time in seconds, through a video
 * element that is never added to the page. After the first data has arrived, one element and one
 * canvas serve all indices, so seeking, drawing and encoding run strictly in turn. Each picture
 * goes to `take` before the next seek begins. Waiting for events goes through `eventOf`, which
 * ends on the event, an error of the element or an abort, whichever comes first.
 */
import { context2D } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import { awaitSeekedPicture } from '../frames/seeked-picture'
import { type ExtractedFrame, FRAME_SIZE, PICTURE_FORMAT } from './frame-messages'

/** The last picture is still there shortly before the end. */
const END_MARGIN_SECONDS = 0.01
const SAME_TIME_SECONDS = 0.001

/** The last way to the frames of a file: the browser's own player, one seek after the other. */
export async function extractFramesFromVideoElement(
  src: string,
  indices: readonly number[],
  signal: AbortSignal,
  take: (frame: ExtractedFrame) => void,
): Promise<void> {
  const video = document.createElement('video')
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  try {
    video.src = src
    await eventOf(video, 'loadeddata', 'Failed to load video metadata for filmstrip fallback', signal)
    const { videoWidth, videoHeight } = video
    // The 1 keeps small videos from being enlarged.
    const scale = Math.min(1, FRAME_SIZE.width / videoWidth, FRAME_SIZE.height / videoHeight)
    const [width, height] = mapTuple([videoWidth, videoHeight], (side) =>
      Math.max(1, Math.round(side * scale)),
    )
    const canvas = new OffscreenCanvas(width, height)
    const context = context2D(canvas)
    for (const index of indices) {
      // In a film of 5 s, index 5 becomes 4.99. A film shorter than the margin gives a negative
      // time, which `seek` raises to 0.
      await seek(video, Math.min(index, video.duration - END_MARGIN_SECONDS), signal)
      context.drawImage(video, 0, 0, canvas.width, canvas.height)
      const picture = await canvas.convertToBlob(PICTURE_FORMAT)
      const bitmap = await createImageBitmap(canvas)
      // Nobody else knows this bitmap yet; once `take` has it, closing it is up to the receiver.
      if (signal.aborted) bitmap.close()
      signal.throwIfAborted()
      take({ index, picture, bitmap })
    }
  } finally {
    video.pause()
    // Without a source, `load` makes the element let go of the file, after a failure or an abort
    // too.
    video.removeAttribute('src')
    video.load()
  }
}

async function seek(video: HTMLVideoElement, seconds: number, signal: AbortSignal): Promise<void> {
  const time = Math.max(0, seconds)
  if (Math.abs(video.currentTime - time) <= SAME_TIME_SECONDS) return
  video.currentTime = time
  // The event comes in a later task, so listening after the time is set doesn't miss it.
  await eventOf(video, 'seeked', 'Video seek failed during filmstrip fallback', signal)
  await awaitSeekedPicture(video, time)
}

function eventOf(video: HTMLVideoElement, name: string, failure: string, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    // Whichever listener fires first removes all three.
    const watching = new AbortController()
    const settle = (finish: () => void) => () => {
      watching.abort()
      finish()
    }
    const options = { signal: watching.signal }
    video.addEventListener(name, settle(resolve), options)
    video.addEventListener(
      'error',
      settle(() => reject(new Error(failure))),
      options,
    )
    signal.addEventListener(
      'abort',
      settle(() => reject(signal.reason)),
      options,
    )
    // A signal that is already aborted fires no event any more.
    if (signal.aborted) reject(signal.reason)
  })
}
