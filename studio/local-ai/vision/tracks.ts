import { followScene } from '@/animation/follow/track-follow'
import { sourceMatrix } from '@/animation/follow/track-placements'
import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import { sourceSecondsAt } from '@/animation/values/source-time'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { cornersOfRect, type Point, type Rect } from '@/base/geometry'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { mapTuple } from '@/base/map-tuple'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { MotionTrack, MotionTrackSample, TimelineItem } from '@/document/records'
import type { TrackFacesRequest, TrackMotionRequest } from '@/executor/core/ports'
import type { TrackTarget } from '@/executor/tracking/region-trackers'
import { steadySamples } from '@/executor/tracking/steady-tracks'
import { requestTracking } from '@/executor/tracking/worker-client'
import { stabilisationWarpAt } from '@/media/frames/stabilisation'
import { readMatteChunk, readStoredMatte } from '@/media/frames/stored-mattes'
import { matteFrameIndex } from '@/storage/workspace/vision-format'
import { matteBounds } from './fill-hole'
import { boxAround, groupFaceRuns, pictureSizeOf, readVisionBoxes } from './tracks-people'
import { type ShownRange, shownRangeOf, shownSourceFrames } from './tracks-range'

interface Found extends Pick<MotionTrack, 'sourceWidth' | 'sourceHeight'> {
  samples: MotionTrackSample[]
  method: string
  leans?: boolean
}

const log = createLogger('MotionTracks')

/** Follows a region of a clip's picture, up to where it is lost. */
export async function trackMotion(request: TrackMotionRequest): Promise<MotionTrack> {
  const { clip, kind, fromFrame, toFrame, fps, label } = request
  const range = shownRangeOf(clip, fps, fromFrame, toFrame)
  const event = log.startEvent('motion-track')
  event.merge({ clipId: clip.id, kind, ...range })
  try {
    const { samples, method, leans, sourceWidth, sourceHeight } = await findSamples(request, range)
    if (samples.length < 2) {
      throw new TextError(newReason('errors.trackLost'))
    }
    event.success({ samples: samples.length, method })
    const name = label ?? translate(`tracking.kinds.${kind}`)
    return {
      id: newId(),
      kind,
      label: name,
      mediaId: range.mediaId,
      sourceWidth,
      sourceHeight,
      samples: asShown(samples, clip, range),
      ...(leans && { leans }),
    }
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** A track for each face of the clip, the most prominent first. */
export async function trackEveryFace({
  clip,
  fps,
  signal,
  label,
}: TrackFacesRequest): Promise<MotionTrack[]> {
  if (!hasVisionFramework()) {
    throw new TextError(newReason('errors.trackFaces'))
  }
  const range = shownRangeOf(clip, fps)
  const event = log.startEvent('motion-track-every-face')
  event.merge({ clipId: clip.id, ...range })
  try {
    const runs = groupFaceRuns(await readVisionBoxes('faces', range, signal), range.sourceFps)
    event.success({ faces: runs.length })
    return runs.map((samples, index) => ({
      id: newId(),
      kind: 'face',
      label: label(index + 1),
      mediaId: range.mediaId,
      ...pictureSizeOf(range.mediaId),
      samples: asShown(samples, clip, range),
      ...(knowLean(samples) && { leans: true }),
    }))
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** What was drawn on the canvas at a frame of the timeline, as a region of the clip's picture. */
export function regionToTrackTarget(
  clip: TimelineItem,
  kind: MotionTrack['kind'],
  /** From the middle of the canvas. */
  region: Point | Rect,
  frame: number,
): TrackTarget {
  const scene = followScene()
  const seconds = sourceSecondsAt(clip, frame, scene.canvas.fps, scene.getKeyframes(clip.id)) ?? 0
  const steadied = clip.stabilization && stabilisationWarpAt(clip.stabilization, seconds)
  const toCanvas = sourceMatrix(clip, frame, scene)
  const toSource = invert(steadied ? multiply(toCanvas, steadied) : toCanvas)
  if (!toSource) throw new TextError(newReason('errors.trackSmall'))
  if (!('width' in region)) return { kind: 'point', ...placePoint(toSource, region) }
  const corners = mapTuple(cornersOfRect(region), (corner) => placePoint(toSource, corner))
  if (kind === 'plane') {
    return { kind, corners: mapTuple(corners, (corner): [number, number] => [corner.x, corner.y]) }
  }
  return { kind: kind === 'point' ? 'object' : kind, ...boxAround(corners) }
}

async function findSamples(request: TrackMotionRequest, range: ShownRange): Promise<Found> {
  const { clip, kind, region, fps, signal = new AbortController().signal, onProgress } = request
  if (region) {
    const firstFrame = Math.max(clip.from, request.fromFrame ?? clip.from)
    const at = shownSourceFrames(clip, fps)[(request.regionFrame ?? firstFrame) - clip.from]!
    return { ...(await trackBothWays(region, at, range, signal, onProgress)), method: 'worker' }
  }
  if (kind === 'face' || kind === 'hand') {
    const reads = await readVisionBoxes(kind === 'face' ? 'faces' : 'hands', range, signal)
    const samples = groupFaceRuns(reads, range.sourceFps)[0] ?? []
    return { samples, method: 'apple-vision', leans: knowLean(samples), ...pictureSizeOf(range.mediaId) }
  }
  if (kind !== 'object') throw new Error('Give the region to track in source pixels.')
  return { ...(await trackFromCutOut(clip, fps, range, { signal, onProgress })), method: 'cut-out' }
}

/** From the frame on which the region was given to the end of the range, and back to its start. */
async function trackBothWays(
  region: TrackTarget,
  at: number,
  range: ShownRange,
  signal: AbortSignal,
  onProgress?: (share: number) => void,
): Promise<Omit<Found, 'method'>> {
  const { fromFrame, toFrame } = range
  let done = 0
  const onFrame = () => onProgress?.(Math.min(1, ++done / (toFrame - fromFrame)))
  const follow = async (part: { fromFrame?: number; toFrame?: number; isBackwards?: boolean }) => {
    const request = { type: 'region', region, ...range, ...part } as const
    return requestTracking(request, { signal, onFrame })
  }
  const later = at < toFrame - 1 ? await follow({ fromFrame: at }) : undefined
  const earlier = at > fromFrame ? await follow({ toFrame: at + 1, isBackwards: true }) : undefined
  const before = earlier?.samples.toReversed().filter(({ frame }) => frame < at || !later?.samples.length)
  const { sourceWidth, sourceHeight } = later ?? earlier ?? {}
  return { samples: [...(before ?? []), ...(later?.samples ?? [])], sourceWidth, sourceHeight }
}

/** The tracker sees the source, layers follow what a stabilisation makes of it. */
function asShown(
  samples: readonly MotionTrackSample[],
  { stabilization: after }: TimelineItem,
  { sourceFps }: ShownRange,
): MotionTrackSample[] {
  return steadySamples(samples, { before: undefined, after, sourceFps })
}

function knowLean(samples: readonly MotionTrackSample[]): boolean {
  return samples.some(({ rotation }) => rotation !== undefined)
}

/** The box around what a clip's matte cuts out, on each frame that the matte covers. */
async function trackFromCutOut(
  clip: TimelineItem,
  fps: number,
  { fromFrame, toFrame, sourceFps }: ShownRange,
  { signal, onProgress }: { signal?: AbortSignal; onProgress?(share: number): void },
): Promise<Omit<Found, 'method'>> {
  const job = segmentationJobFor(clip, fps)
  if (!job) throw new TextError(newReason('errors.trackBox'))
  const matte = await readStoredMatte(job)
  if (!matte) throw new TextError(newReason('errors.cutOutPending'))
  const { manifest, chunks } = matte
  const { width, height, chunkFrames } = manifest
  const across = manifest.sourceWidth / width
  const down = manifest.sourceHeight / height
  const first = Math.max(fromFrame, Math.ceil(manifest.start * sourceFps))
  const end = Math.min(toFrame, Math.floor(manifest.end * sourceFps))
  const samples: MotionTrackSample[] = []
  let open: { chunk: number; frames: Uint8Array } | undefined
  for (let frame = first; frame < end; frame++) {
    signal?.throwIfAborted()
    const index = matteFrameIndex(manifest, frame / sourceFps)
    const chunk = Math.floor(index / chunkFrames)
    if (open?.chunk !== chunk) open = { chunk, frames: await readMatteChunk(chunks[chunk]!) }
    const start = (index % chunkFrames) * width * height
    const box = matteBounds([open.frames.subarray(start, start + width * height)], manifest)
    if (box) {
      samples.push({
        frame,
        x: (box.x + box.width / 2) * across,
        y: (box.y + box.height / 2) * down,
        width: box.width * across,
        height: box.height * down,
      })
    }
    onProgress?.((frame - first + 1) / Math.max(1, end - first))
  }
  const { sourceWidth, sourceHeight } = manifest
  return { samples, sourceWidth, sourceHeight }
}
