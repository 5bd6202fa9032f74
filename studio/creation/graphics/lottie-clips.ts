/*
 * Turns a Lottie graphic into a timeline clip in two steps. makeLottieItem builds the clip from
 * the animation's size and timing without touching storage; lottieInstance imports the animation
 * and returns the media id, url and graphic record that belong on such a clip.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { LottieGraphic } from '@quobrix/agent-core/graphics/records'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { createMediaClipItem } from '@/document/core/new-clips'
import type { Canvas, TimelineItem } from '@/document/records'
import { playableUrl } from '@/executor/edits/source/playable-url'
import type { HandlerContext } from '@/executor/records'
import { importLottieGraphic } from './import-lottie'
import { graphicInstanceHash } from './instance-hash'

type LottieItem = Extract<TimelineItem, { type: 'lottie' }>

/** Of the player whose pictures the checks have seen. */
const RENDERER_VERSION = 'dotlottie'

/** A clip of an animation that comes into the library once the person agrees. */
export function makeLottieItem(
  { name, width, height, fps, durationFrames }: LottieGraphic,
  place: Pick<LottieItem, 'trackId' | 'from' | 'durationInFrames'>,
  canvas: Canvas,
): TimelineItem {
  // Length is given twice in different units: the media's in seconds, so 60 frames at 30 a second
  // are 2, and the source range in the animation's own frames.
  const item = createMediaClipItem({
    mediaId: 'prepared-graphic',
    mediaType: 'lottie',
    label: name,
    blobUrl: '',
    placement: place,
    media: { width, height, fps, duration: durationFrames / fps },
    sourceStart: 0,
    sourceEnd: durationFrames,
    projectFps: canvas.fps,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
  })
  // Set last, so it holds whatever the general clip maker chose for looping.
  return { ...(item as LottieItem), loop: false }
}

/** What a clip needs to play the animation, and to have it changed later. */
export async function lottieInstance(
  source: LottieGraphic,
  values: GraphicValues,
  call: CapabilityCall,
  context: HandlerContext,
): Promise<Pick<LottieItem, 'mediaId' | 'src' | 'graphic'>> {
  const { media, resourceHashes } = await importLottieGraphic({ source }, call, context)
  // Keeps the source and values with the clip, so that a later revision can start from them. The
  // content hash is present because the import throws without one.
  const graphic = {
    version: 1 as const,
    source,
    values,
    outputHash: media.contentHash!,
    resourceHashes,
    sourceHash: await graphicInstanceHash(source, values, resourceHashes),
    rendererVersion: RENDERER_VERSION,
  }
  // The url is made from the media record that the import has just verified.
  return { mediaId: media.id, src: await playableUrl(media), graphic }
}
