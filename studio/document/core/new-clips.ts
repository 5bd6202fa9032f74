/*
 * Builds timeline items from a medium and a place on a track. The timing comes first:
 * `clipSourceRange` turns the request into a range in the medium's own frames and a length in
 * project frames. `createMediaClipItem` then adds the fields of the clip's type and fits pictures
 * into the canvas, while `createMediaClipItems` calls it again for the sound of a linked video.
 * Models get their box, anchor and animation from `createModelItem`, which also works by itself.
 * Nothing here touches a store; the items are returned to the caller.
 */
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import type { Vector3 } from '@/base/matrix4'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { ItemTransform, ModelItem, ModelOptions, TimelineItem } from '../records'
import { fitModelBox, type ModelBounds, type ModelFit, modelAnchorFields } from '../values/model-box'
import type { NewItemBase } from './new-items'

export type MediaClipType = 'video' | 'audio' | 'image' | 'lottie' | 'model'

/** What a clip needs to know of its model. */
interface ModelFacts {
  bounds: ModelBounds
  animations: readonly { name: string; seconds: number }[]
}

/** What a clip needs to know of its medium; the records of the library fit. */
export interface ClipMedia {
  /**
   * Missing and 0 both count as unknown.
   */
  fps?: number
  /** Seconds. */
  duration?: number
  width?: number
  height?: number
  model?: ModelFacts
}

export interface ClipPlacement {
  trackId: string
  from: number
  /**
   * In project frames, unlike the source range of the request.
   */
  durationInFrames?: number
}

/** Frames of the medium. */
export interface ClipRange {
  sourceStart?: number
  sourceEnd?: number
  /** For media whose own rate is unknown. */
  fallbackSourceFps?: number
}

interface SourceRequest extends ClipRange {
  media: ClipMedia
  mediaType: MediaClipType
  projectFps: number
  durationInFrames?: number
}

/**
 * The length is in project frames; the other frame counts are at `sourceFps`.
 */
export interface ClipSourceRange {
  sourceFps: number
  sourceStart: number
  sourceEnd: number
  sourceDuration: number
  durationInFrames: number
}

/**
 * The length is left out because it comes with the placement.
 */
interface ClipRequest extends Omit<SourceRequest, 'durationInFrames'> {
  mediaId: string
  label: string
  blobUrl: string
  thumbnailUrl?: string | null
  canvasWidth: number
  canvasHeight: number
  /** For thousands of clips at once. */
  nextId?(): string
}

export interface ModelClipOptions {
  fit?: ModelFit
  position?: Vector3
  orientation?: Vector3
  pivot?: ModelOptions['pivot']
  clip?: string
  loop?: ModelOptions['loop']
  speed?: number
}

/**
 * Carries the facts along with the id, so a model can be placed without a lookup.
 */
interface ModelAsset {
  mediaId: string
  metadata: ModelFacts
}

const STILL_SECONDS = 3

/** The clip, and for a video with sound its audio clip. */
export function createMediaClipItems({
  placements,
  linkVideoAudio,
  createLinkedGroupId,
  ...request
}: ClipRequest & {
  placements: { primary: ClipPlacement; linkedAudio?: ClipPlacement }
  linkVideoAudio?: boolean
  createLinkedGroupId?: boolean
}): TimelineItem[] {
  const { mediaType, nextId = newId } = request
  const isVideo = mediaType === 'video'
  // Ids are drawn once here and shared, which is what binds picture and sound.
  // `createLinkedGroupId` gives a video its group id even when no sound clip is made.
  const shared = {
    ...request,
    originId: nextId(),
    linkedGroupId: isVideo && (linkVideoAudio || createLinkedGroupId) ? nextId() : undefined,
  }
  const clip = createMediaClipItem({ ...shared, placement: placements.primary })
  if (!isVideo || !linkVideoAudio || !placements.linkedAudio) return [clip]
  // Same request under another type, so both cover the same source unless their placements ask for
  // different lengths.
  return [clip, createMediaClipItem({ ...shared, mediaType: 'audio', placement: placements.linkedAudio })]
}

/** One clip, its picture fitted into the canvas. */
export function createMediaClipItem({
  placement,
  originId,
  linkedGroupId,
  ...request
}: ClipRequest & { placement: ClipPlacement; originId?: string; linkedGroupId?: string }): TimelineItem {
  const { media, mediaType, mediaId, blobUrl, thumbnailUrl, canvasWidth, canvasHeight } = request
  const { nextId = newId } = request
  const source = clipSourceRange({ ...request, durationInFrames: placement.durationInFrames })
  // The length goes to the base fields; the rest of the timing stays in frames of the medium.
  const { durationInFrames, ...timing } = source
  const base: NewItemBase = {
    id: nextId(),
    trackId: placement.trackId,
    from: placement.from,
    durationInFrames,
    label: request.label,
  }
  // Absent ids leave no key behind, so a clip without a link has no `linkedGroupId` at all.
  const bonds = { ...(originId && { originId }), ...(linkedGroupId && { linkedGroupId }) }
  if (mediaType === 'model' && media.model) {
    const canvas = { height: canvasHeight, fps: request.projectFps }
    const model = createModelItem(base, { mediaId, metadata: media.model }, {}, canvas)
    const { sourceStart, sourceEnd, sourceFps } = timing
    // Replaces the range that `createModelItem` derives from the timeline length with the medium's
    // own. A model without animations gets none.
    const animation = media.model.animations.length > 0 && { sourceStart, sourceEnd, sourceFps }
    return { ...model, ...bonds, src: blobUrl, ...animation }
  }

  const clip = { ...base, ...bonds, mediaId, src: blobUrl, ...timing, trimStart: 0, trimEnd: 0 }
  if (mediaType === 'audio') return { ...clip, type: 'audio' }
  // Both sides must be known and above 0, otherwise the picture takes the size of the canvas.
  const size = media.width && media.height ? { width: media.width, height: media.height } : undefined
  const picture = {
    ...clip,
    ...(thumbnailUrl && { thumbnailUrl }),
    ...(size && { sourceWidth: size.width, sourceHeight: size.height }),
    transform: fittedTransform(size, { width: canvasWidth, height: canvasHeight }),
  }
  if (mediaType === 'video') return { ...picture, type: 'video' }
  // A model that came without its facts also ends up here, as an image.
  if (mediaType !== 'lottie') return { ...picture, type: 'image' }
  const frameRate = media.fps || 30
  // 10 seconds at 25 give 250; an unknown duration still gives 1.
  const totalFrames = Math.max(1, Math.round((media.duration ?? 0) * frameRate))
  return { ...picture, type: 'lottie', frameRate, totalFrames, loop: true }
}

/** The timing fields of a new clip. */
export function clipSourceRange({
  media,
  mediaType,
  projectFps,
  sourceStart = 0,
  sourceEnd,
  durationInFrames,
  fallbackSourceFps = projectFps,
}: SourceRequest): ClipSourceRange {
  // A model without a duration has nothing to play and is timed like a still. The negated
  // comparison also catches NaN.
  const isStill = mediaType === 'image' || (mediaType === 'model' && !((media.duration ?? 0) > 0))
  // A still counts in project frames, so the conversions below leave its numbers unchanged: 3
  // seconds at 30 are 90 in both.
  const sourceFps = isStill ? projectFps : media.fps || fallbackSourceFps
  const sourceDuration = isStill
    ? secondsToFrames(STILL_SECONDS, projectFps)
    : lengthInFrames(media.duration ?? 0, sourceFps)
  // From project frames to frames of the medium: 60 × 25 / 30 = 50. Without a length, or with 0,
  // it stays falsy and the whole medium is meant.
  const wanted = durationInFrames && Math.round((durationInFrames * sourceFps) / projectFps)
  // A given end wins. Otherwise the end stops at the medium's last frame: from 220 with 50 wanted,
  // it is 250 and not 270.
  const end = sourceEnd ?? (wanted ? Math.min(sourceDuration, sourceStart + wanted) : sourceDuration)
  // A given length is passed on as it is. A derived one is at least 1 frame, so a very short
  // medium still makes a clip.
  return {
    sourceFps,
    sourceStart,
    sourceEnd: end,
    sourceDuration,
    durationInFrames:
      durationInFrames ?? Math.max(1, Math.round(((end - sourceStart) * projectFps) / sourceFps)),
  }
}

/** The length that a drop gives a clip. */
export function mediaDurationInFrames(media: ClipMedia, mediaType: MediaClipType, fps: number): number {
  return clipSourceRange({ media, mediaType, projectFps: fps }).durationInFrames
}

/**
 * `base.durationInFrames` must be settled before, as the animation's range is derived from it.
 */
export function createModelItem(
  base: NewItemBase,
  { mediaId, metadata }: ModelAsset,
  options: ModelClipOptions,
  canvas: { height: number; fps: number },
): ModelItem {
  const { fit = 'auto', position, orientation, pivot, clip, loop, speed = 1 } = options
  // Scales the bounds to the canvas height: 2 × 4 × 1 on 1080 becomes 270 × 540 × 135.
  const box = fitModelBox(metadata.bounds, fit, canvas.height)
  // Values that equal the defaults are left out, and with none left the item has no `model` field.
  const model: ModelOptions = {
    ...(pivot && pivot !== 'bounds-center' && { pivot }),
    ...(clip && { clip }),
    ...(loop && loop !== 'loop' && { loop }),
  }
  const [x, y, z] = position ?? [0, 0, 0]
  const [orientationX, orientationY, orientationZ] = orientation ?? [0, 0, 0]
  // The source runs at the project's rate here, so 60 frames at speed 2 end at 120. Depth and
  // turns of 0 are omitted, and the anchor is computed from the fitted box, so that it suits the
  // scaled size.
  return {
    ...base,
    type: 'model',
    threeD: true,
    mediaId,
    source: { kind: 'gltf', mediaId },
    ...(Object.keys(model).length > 0 && { model }),
    ...(playedAnimation(metadata, clip) && {
      sourceStart: 0,
      sourceEnd: Math.round(base.durationInFrames * speed),
      sourceFps: canvas.fps,
      ...(speed !== 1 && { speed }),
    }),
    transform: {
      x,
      y,
      ...(z && { z }),
      ...box,
      rotation: 0,
      opacity: 1,
      ...(orientationX && { orientationX }),
      ...(orientationY && { orientationY }),
      ...(orientationZ && { orientationZ }),
      ...modelAnchorFields(metadata.bounds, box, pivot),
    },
  }
}

/** One round of the animation that plays, or as long as a still. */
export function modelClipDuration(asset: ModelAsset, options: ModelClipOptions, fps: number): number {
  const seconds = playedAnimation(asset.metadata, options.clip)?.seconds
  // Speed shortens an animation, 1.5 seconds at 2 giving 0.75, but has no effect on the length of
  // a still.
  return lengthInFrames((seconds || STILL_SECONDS) / (seconds ? (options.speed ?? 1) : 1), fps)
}

/** The named animation, else the first. */
function playedAnimation(model: ModelFacts, clip?: string) {
  // A name that matches nothing gives undefined and does not fall back to the first, so the model
  // then stands still.
  return clip ? model.animations.find((animation) => animation.name === clip) : model.animations[0]
}

/**
 * The smaller of the two scales keeps the whole picture inside the canvas, enlarging small ones
 * too: 1000 × 1000 on 1920 × 1080 takes 1.08. Without a size the scale is 1 and the canvas is
 * filled.
 */
function fittedTransform(picture: Size | undefined, canvas: Size): ItemTransform {
  const { width, height } = picture ?? canvas
  const scale = Math.min(canvas.width / width, canvas.height / height)
  return { x: 0, y: 0, width: width * scale, height: height * scale, rotation: 0, opacity: 1 }
}
