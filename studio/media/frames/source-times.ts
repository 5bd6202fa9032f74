import { itemSourceFrameAt, itemSourceTimeAt } from '@/animation/values/source-time'
import { itemEnd } from '@/document/core/item-rules'
import { visibleTracks } from '@/document/core/tracks'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { Composition, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import type { PrewarmEntry } from '../records'

interface VisibleVideo {
  item: TimelineItem
  src: string
  /** Of the source. */
  seconds: number
}

interface VideoLookup {
  /** Clips without a known frame rate are left out. */
  requireExplicitSourceFps?: boolean
  resolveComposition(compositionId: string): Composition | undefined
  resolveItemSrc(item: TimelineItem): string | null | undefined
  filter?(item: TimelineItem): boolean
  keyframesOf?(itemId: string): ItemKeyframes | undefined
  /** Under a transition a clip also shows beyond its ends. */
  transitions?: readonly Transition[]
}

const MAX_NESTING_DEPTH = 64

/** The videos on screen at a frame, nested compositions included. */
export function visibleVideosAt(
  tracks: readonly Track[],
  frame: number,
  fps: number,
  lookup: VideoLookup,
  depth = 0,
): VisibleVideo[] {
  const joined = transitionWindowsOf(tracks, lookup.transitions)
    .filter(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
    .flatMap(({ leftClip, rightClip }) => [leftClip, rightClip])
  return visibleTracks(tracks)
    .flatMap(({ items }) => items)
    .filter((item) => (frame >= item.from && frame < itemEnd(item)) || joined.includes(item))
    .filter((item) => !item.hidden && lookup.filter?.(item) !== false)
    .flatMap((item) => videosOfItem(item, frame, fps, lookup, depth))
}

function videosOfItem(
  item: TimelineItem,
  frame: number,
  fps: number,
  lookup: VideoLookup,
  depth: number,
): VisibleVideo[] {
  const keyframes = lookup.keyframesOf?.(item.id)
  if (item.type === 'composition') {
    const composition = lookup.resolveComposition(item.compositionId)
    if (!composition || depth >= MAX_NESTING_DEPTH) return []
    const inner = itemSourceFrameAt(item, frame, fps, composition.fps, undefined, keyframes)
    const { transitions } = composition
    return visibleVideosAt(
      filledTracksOf(composition),
      inner,
      composition.fps,
      { ...lookup, transitions },
      depth + 1,
    )
  }
  if (item.type !== 'video' || (lookup.requireExplicitSourceFps && !item.sourceFps)) return []
  const src = lookup.resolveItemSrc(item)
  return src ? [{ item, src, seconds: itemSourceTimeAt(item, frame, fps, { keyframes }) }] : []
}

const tracksByComposition = new WeakMap<Composition, Track[]>()

/** The tracks of a composition do not hold their items. */
function filledTracksOf(composition: Composition): Track[] {
  let tracks = tracksByComposition.get(composition)
  if (!tracks) {
    const { items } = composition
    tracks = composition.tracks.map((track) => ({
      ...track,
      items: items.filter(({ trackId }) => trackId === track.id),
    }))
    tracksByComposition.set(composition, tracks)
  }
  return tracks
}

const windowsByTracks = new WeakMap<
  readonly Track[],
  { transitions: readonly Transition[]; windows: TransitionWindow[] }
>()

function transitionWindowsOf(
  tracks: readonly Track[],
  transitions: readonly Transition[] = [],
): TransitionWindow[] {
  if (transitions.length === 0) return []
  const known = windowsByTracks.get(tracks)
  if (known?.transitions === transitions) return known.windows
  const items = tracks.flatMap((track) => track.items)
  const windows = buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
  windowsByTracks.set(tracks, { transitions, windows })
  return windows
}

/** Source seconds needed at a frame, by address. */
export function resolveVideoSourceTimesAt(
  tracks: readonly Track[],
  frame: number,
  fps: number,
  options: VideoLookup,
): Map<string, number[]> {
  const timesBySource = new Map<string, number[]>()
  for (const { src, seconds } of visibleVideosAt(tracks, frame, fps, options)) {
    const times = timesBySource.get(src) ?? []
    if (!times.includes(seconds)) times.push(seconds)
    timesBySource.set(src, times)
  }
  return timesBySource
}

/** What the decoders of these clips begin with at a frame. */
export function clipDecoderPrewarmEntries(
  clips: readonly TimelineItem[],
  frame: number,
  fps: number,
  options: { requireExplicitSourceFps?: boolean } = {},
): PrewarmEntry[] {
  return clips
    .filter(
      (clip) => clip.type === 'video' && clip.src && (clip.sourceFps || !options.requireExplicitSourceFps),
    )
    .map((clip) => ({ src: clip.src!, timestamp: itemSourceTimeAt(clip, frame, fps) }))
}

/** The same for a row of frames, without repeats. */
export function clipRangeDecoderPrewarmEntries(
  clips: readonly TimelineItem[],
  startFrame: number,
  frameCount: number,
  fps: number,
  options: { requireExplicitSourceFps?: boolean } = {},
): PrewarmEntry[] {
  const entries = new Map<string, PrewarmEntry>()
  for (let frame = startFrame; frame < startFrame + frameCount; frame++) {
    for (const entry of clipDecoderPrewarmEntries(clips, frame, fps, options)) {
      entries.set(`${entry.timestamp}@${entry.src}`, entry)
    }
  }
  return [...entries.values()]
}

/** Retimed clips that are about to show: their decoders need longest to reach their first picture. */
export function planVideoPreseek(
  tracks: readonly Track[],
  frame: number,
  lookaheadFrames: number,
): { itemIds: string[]; visibilityFrame: number; preseekFrame: number } | null {
  const coming = visibleTracks(tracks)
    .flatMap(({ items }) => items)
    .filter(({ from }) => from > frame && from <= frame + lookaheadFrames)
    .filter((item) => item.type === 'video' && ((item.speed ?? 1) !== 1 || item.isReversed))
  if (coming.length === 0) return null
  const visibilityFrame = Math.min(...coming.map(({ from }) => from))
  const itemIds = coming.filter(({ from }) => from === visibilityFrame).map(({ id }) => id)
  return { itemIds, visibilityFrame, preseekFrame: visibilityFrame }
}
