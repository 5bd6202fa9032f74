/*
 * Has a worker track a film that the caller knows only by its media id. The id is first resolved
 * to the film or its address, which takes its place in the message. Progress answers go to
 * `onFrame` and yield no result; an answer of another type, without its `type`, becomes the
 * result. The `type` of the request also picks the type of the promise.
 */
import { resolveMediaSource } from '@/storage/library/media-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { CameraMotion } from './camera-motion'
import type { CursorTrack } from './cursor-track'
import type { RegionTrack } from './region-track'
import type { TrackTarget } from './region-trackers'
import type { FilmRange } from './tracking-frames'

type TrackingTask =
  | { type: 'region'; region: TrackTarget }
  | { type: 'cursor' }
  /** The focal length, when it is known, in widths of the picture. */
  | { type: 'camera'; solve?: { lens?: number } }

export type TrackingRequest = TrackingTask & { mediaId: string } & Omit<FilmRange, 'film'>

export type TrackingWork = TrackingTask & FilmRange

/**
 * Its keys have to match the `type` values of `TrackingTask`, because `requestTracking` looks up
 * its result by them.
 */
interface TrackingResults {
  region: RegionTrack
  cursor: { track: CursorTrack; sourceWidth: number; sourceHeight: number }
  camera: CameraMotion
}

type Finding<Type extends keyof TrackingResults> = { type: Type } & TrackingResults[Type]

/**
 * The mapped type, indexed by its own keys, becomes a union with one finding for each kind, so a
 * new entry in `TrackingResults` extends the answers by itself.
 */
export type TrackingAnswer =
  | { type: 'progress'; frame: number }
  | { [Type in keyof TrackingResults]: Finding<Type> }[keyof TrackingResults]

const worker = new RequestWorker<TrackingWork, TrackingAnswer>(
  () => new Worker(new URL('./motion-track.worker.ts', import.meta.url), { type: 'module' }),
)

/** Follows a region, the cursor or the camera of a film in a worker; `onFrame` hears of each source frame. */
export async function requestTracking<Type extends TrackingTask['type']>(
  { mediaId, ...request }: TrackingRequest & { type: Type },
  { signal, onFrame }: { signal: AbortSignal; onFrame?(frame: number): void },
): Promise<TrackingResults[Type]> {
  const film = await resolveMediaSource(mediaId)
  // The cast is needed because spreading a generic request loses the link between `type` and its
  // fields.
  return worker.request({ ...request, film } as TrackingWork, signal, (answer) => {
    if (answer.type === 'progress') {
      onFrame?.(answer.frame)
      return undefined
    }
    const { type: _, ...found } = answer
    return found as TrackingResults[Type]
  })
}
