/*
 * Reads the HDR colour of a video track and draws single pictures of it to a new canvas, through
 * the HDR effect where that works and plainly where it doesn't.
 */
import { type InputVideoTrack, VideoSampleSink } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { drawHdrSource, hdrSourceColorOf } from '@/effects/hdr-source'
import type { SourceColor } from '@/storage/records'

export async function readHdrSourceColor(track: InputVideoTrack): Promise<SourceColor | null> {
  return hdrSourceColorOf(await track.getColorSpace())
}

/** One moment of an HDR film in the light of an ordinary picture; null when there is no such moment. */
export async function drawHdrPicture(
  track: InputVideoTrack,
  seconds: number,
  { width, height }: Size,
): Promise<OffscreenCanvas | null> {
  const sample = await new VideoSampleSink(track).getSample(seconds)
  if (!sample) return null
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const source = hdrSourceColorOf(await track.getColorSpace())
  const frame = sample.toVideoFrame()
  try {
    const { rotation } = sample
    // Falls to the plain drawing below in two cases: the track has no HDR colour, or drawHdrSource
    // reports that it drew nothing.
    const isDrawn = source && drawHdrSource(context, frame, rotation, 0, 0, width, height, source, 'srgb')
    if (!isDrawn) sample.draw(context, 0, 0, width, height)
    return canvas
  } finally {
    // Frame and sample each hold picture memory that garbage collection frees late, so both are
    // closed even when drawing throws. The canvas has its own pixels by then.
    frame.close()
    sample.close()
  }
}
