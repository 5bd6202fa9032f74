/*
 * Plans the rendering of a reversed clip into a file that plays forward, and swaps that file in
 * afterwards. Size, duration and source window are worked out by the same helpers for the key and
 * for the clip-level composition, so the name of a copy follows what is rendered. A copy comes in
 * two kinds: one holds just what the clip plays, at the timeline's rate and with its speed
 * applied; the other, for previews, holds the whole source backwards at normal speed.
 * `reverseConformSource` picks a copy and gives the clip the timing that fits its kind.
 */
import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import type { Size } from '@/base/geometry'
import { patchItem } from '@/document/core/item-patch'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, VideoItem } from '@/document/records'
import { proxySizeOf } from '../proxy/proxy-size'
import type { ExportComposition } from '../records'

type ConformMode = 'preview' | 'export'

/** Copies of an older version are made anew. */
const VERSION = 'v4'
const TRACK_HEIGHT = 80
/**
 * Stands in when either side is missing or 0.
 */
const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 }
/**
 * Keeps the rates of a whole-source copy above zero, since one of them is a divisor.
 */
const LOWEST_RATE = 0.001

/** Frames of the timeline; 0 when unknown. */
export function reverseConformDuration(clip: VideoItem, fps: number): number {
  const { durationInFrames } = clip
  if (Number.isFinite(durationInFrames) && durationInFrames > 0) return Math.round(durationInFrames)
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  const length = sourceDurationAt(clip, fps, fps)
  const end = sourceEnd !== undefined && sourceEnd > sourceStart ? sourceEnd : length
  // An empty window or a rate that isn't positive, NaN included, ends here as 0 instead of as a
  // negative or infinite length.
  if (end === undefined || end <= sourceStart || !(sourceFps > 0 && speed > 0)) return 0
  // For example, 50 source frames at 25 a second and speed 1 fill 60 frames of a timeline at 30. A
  // window too short for half a frame still gets one.
  return Math.max(1, Math.round(((end - sourceStart) * fps) / (speed * sourceFps)))
}

/** Names the stored copy, as `v4-export-<SHA-256>`: clips that play the same have the same one. */
export async function reverseConformKey(
  clip: VideoItem,
  fps: number,
  mode: ConformMode,
  useProxy: boolean,
): Promise<string> {
  const { mediaId, src, sourceFps = fps, sourceDuration = null } = clip
  const { width, height } = conformFrameSize(clip, mode)
  const { sourceStart, speed } = clipSourceTiming(clip)
  const duration = reverseConformDuration(clip, fps)
  // The order of the entries is part of the hash: moving, adding or dropping one renames every
  // copy, and stored ones are no longer found. A media id takes the place of the address, so a new
  // address for the same medium keeps the key. The proxy counts in previews alone.
  const descriptor = JSON.stringify([
    ...[VERSION, mode, mode === 'preview' && useProxy ? 'proxy' : 'source'],
    ...[mediaId ?? 'legacy', mediaId ? `media:${mediaId}` : src, sourceDuration],
    ...[{ width, height }, sourceStart, sourceEndFor(clip, duration, fps), duration],
    ...[sourceFps, fps, speed],
  ])
  const hash = await hashBytes(new TextEncoder().encode(descriptor))
  return `${VERSION}-${mode}-${hash}`
}

/** The one clip to render: what it plays, or at source level its whole source at the source's own rate. */
export function buildReverseConformComposition(
  clip: VideoItem,
  fps: number,
  mode: ConformMode,
  isSourceLevel: boolean,
): ExportComposition {
  const { id, label, mediaId, src, sourceWidth, sourceHeight, sourceDuration } = clip
  const size = conformFrameSize(clip, mode)
  const { sourceStart, speed, sourceFps = fps } = clipSourceTiming(clip)
  // At source level one frame of the composition is one frame of the source, so none is skipped or
  // doubled.
  const rate = isSourceLevel ? sourceFps : fps
  // The length of the source passes through unchanged here, because it is asked for at its own
  // rate. An unknown length gives a single frame.
  const durationInFrames = isSourceLevel
    ? Math.max(1, Math.round(sourceDurationAt(clip, rate, fps) ?? 0))
    : reverseConformDuration(clip, fps)
  const whole = { sourceStart: 0, sourceEnd: durationInFrames, sourceDuration: durationInFrames, speed: 1 }
  const played = { sourceStart, sourceEnd: sourceEndFor(clip, durationInFrames, fps), sourceDuration, speed }
  // The fixed id comes after the spread, so it wins over one from `createTrack`; the item refers
  // to it.
  const track = {
    ...createTrack({ tracks: [], kind: 'video', order: 0, height: TRACK_HEIGHT, name: 'Reverse conform' }),
    id: 'reverse-conform-track',
  }
  // Built field by field rather than spread from the clip, so links to earlier copies stay behind.
  // It remains reversed: this render is where the pictures are turned round.
  const item: VideoItem = {
    id: `${id}:reverse-conform`,
    type: 'video',
    trackId: track.id,
    label,
    mediaId,
    src,
    sourceWidth,
    sourceHeight,
    from: 0,
    durationInFrames,
    isReversed: true,
    sourceFps,
    ...(isSourceLevel ? whole : played),
    transform: { x: 0, y: 0, ...size, rotation: 0, opacity: 1 },
  }
  return {
    fps: rate,
    ...size,
    durationInFrames,
    tracks: [{ ...track, items: [item] }],
    transitions: [],
    keyframes: [],
    compositionById: new Map(),
    backgroundColor: '#000000',
    textParentScale: 'scale',
  }
}

/** Even sides, as encoders want them. */
export function conformFrameSize(clip: VideoItem, mode: ConformMode): Size {
  const { sourceWidth, sourceHeight } = clip
  const size = sourceWidth && sourceHeight ? { width: sourceWidth, height: sourceHeight } : UNKNOWN_SIZE
  if (mode === 'preview') return proxySizeOf(size)
  // 1921 becomes 1920, and a side of 1 becomes 2 rather than 0.
  const even = (side: number) => Math.max(2, 2 * Math.floor(side / 2))
  return { width: even(size.width), height: even(size.height) }
}

/** A forward clip on the copy that stands for a reversed one; the clip itself without a copy. */
export function reverseConformSource<Item extends TimelineItem>(
  clip: Item,
  fps: number,
  { mode, useProxy }: { mode: ConformMode; useProxy: boolean },
): Item {
  // Clips that need no copy come back as the same object.
  if (clip.type !== 'video' || !clip.isReversed) return clip
  const { reverseConformSrc: full, reverseConformPreviewSrc: preview, reverseConformPreviewUsesProxy } = clip
  // In a preview the small copy is taken if proxies are wanted, if it wasn't made from a proxy, or
  // if there is no full one. An export goes straight to the full copy.
  const usesPreview = mode === 'preview' && preview && (useProxy || !reverseConformPreviewUsesProxy || !full)
  const src = usesPreview ? preview : full
  if (!src) return clip
  const timing =
    usesPreview && clip.reverseConformPreviewIsSourceLevel
      ? wholeSourceTiming(clip, fps)
      : clipCopyTiming(clip, fps)
  // The copy already runs backwards, so the flag has to go, or the clip would be reversed twice.
  const forward = { isReversed: undefined, sourceRemainder: undefined, ...timing }
  return patchItem(clip, { src, audioSrc: src, ...forward }) as Item
}

function clipCopyTiming(
  { reverseConformLocalStart: sourceStart = 0, durationInFrames }: VideoItem,
  fps: number,
) {
  // The copy has the clip's speed and the timeline's rate built in, so its frames match timeline
  // frames one to one. With a local start of 4 and 26 frames the window is 4 to 30.
  const end = sourceStart + durationInFrames
  return { sourceStart, sourceEnd: end, sourceDuration: end, sourceFps: fps, speed: 1 }
}

/** The clip's window, seen from the end of its source. */
function wholeSourceTiming(clip: VideoItem, fps: number) {
  // `speed` is taken out and not returned: a whole-source copy runs at speed 1, so the clip has to
  // keep its own.
  const { sourceStart, sourceEnd, speed, ...timing } = clipSourceTiming(clip)
  const sourceFps = Math.max(LOWEST_RATE, timing.sourceFps ?? fps)
  const copyFps = Math.max(LOWEST_RATE, clip.reverseConformPreviewFps ?? sourceFps)
  const { reverseConformPreviewSourceDuration, durationInFrames } = clip
  // The length recorded with the copy comes first, since the window is mirrored at the end of what
  // was rendered.
  const copyLength = Math.max(
    1,
    reverseConformPreviewSourceDuration ?? timing.sourceDuration ?? durationInFrames,
  )
  const end = sourceEnd ?? sourceStart + timelineFramesToSourceFrames(durationInFrames, speed, sourceFps, fps)
  const inCopy = (frames: number) => (frames * copyFps) / sourceFps
  // Start and end change places. Window 20 to 50 of 250 frames becomes 200 to 230, or 100 to 115
  // if the source has 30 frames a second and the copy 15. An end beyond the copy is cut back, so
  // the start can't fall below 0.
  return {
    sourceStart: inCopy(copyLength - Math.min(copyLength, end)),
    sourceEnd: inCopy(copyLength - sourceStart),
    sourceDuration: inCopy(copyLength),
    sourceFps: copyFps,
  }
}

/** The source frame after the last one that the clip plays in this many frames. */
function sourceEndFor(clip: VideoItem, frames: number, fps: number): number {
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  // A stored end wins over one derived from the duration.
  if (sourceEnd !== undefined) return sourceEnd
  return sourceStart + Math.round(timelineFramesToSourceFrames(frames, speed, sourceFps, fps))
}

function sourceDurationAt(clip: VideoItem, rate: number, fps: number): number | undefined {
  const { sourceDuration, sourceFps = fps } = clipSourceTiming(clip)
  // 250 frames at 25 a second are 300 at 30. Unknown stays undefined, so that callers choose their
  // own fallback.
  return sourceDuration === undefined ? undefined : (sourceDuration * rate) / sourceFps
}
