/*
 * Answers which videos are on screen at a frame, and at which second of its source each stands.
 * Clips that span the frame are joined with those that a transition shows beyond their ends; a
 * video gives one entry, while a composition is searched in turn at its own frame and rate. Filled
 * tracks and transition windows are cached by object identity, so edits have to arrive as new
 * arrays and records, not as changes in place.
 */
import { itemPictureTimeAt, itemSourceFrameAt } from '@/animation/values/source-time'
import { builtForEach } from '@/base/built-from'
import { MAX_NESTING_DEPTH } from '@/document/compositions/composition-rules'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { visibleTracks } from '@/document/core/tracks'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { Composition, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'

interface VisibleVideo {
  item: TimelineItem
  src: string
  /** Of the source. */
  seconds: number
}

interface VideoLookup {
  resolveComposition(compositionId: string): Composition | undefined
  resolveItemSrc(item: TimelineItem): string | null | undefined
  keyframesOf?(itemId: string): ItemKeyframes | undefined
  /** Under a transition a clip also shows beyond its ends. */
  transitions?: readonly Transition[]
}

/** The videos on screen at a frame, nested compositions included. */
export function visibleVideosAt(
  tracks: readonly Track[],
  frame: number,
  fps: number,
  lookup: VideoLookup,
  depth = 0,
): VisibleVideo[] {
  const { list, all } = videosOf(tracks)
  // Windows are built from all items, so clips that are hidden, on invisible tracks or of other
  // types are dropped here by the check against the list.
  const joined = transitionWindowsOf(tracks, lookup.transitions)
    .filter(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
    .flatMap(({ leftClip, rightClip }) => [leftClip, rightClip])
    .filter((clip) => all.has(clip))
  // From a frame such as 10.5 the query reaches to 11.5 and could also find a clip that begins at
  // 11, which is not on screen yet.
  const shown = queryIntervalIndex(list, { start: frame, end: frame + 1 }).filter(({ from }) => from <= frame)
  // A clip within its own range and under a transition is in both lists; the set keeps it from
  // being reported twice.
  return [...new Set([...shown, ...joined])].flatMap((item) => videosOfItem(item, frame, fps, lookup, depth))
}

/** All that can show one, of tracks that may be thousands: in Motion each copy of a layer gets its own. */
const videosOf = builtForEach(
  () => [],
  (tracks: readonly Track[]) => {
    const list = visibleTracks(tracks).flatMap(({ items }) =>
      items.filter(({ type, hidden }) => (type === 'video' || type === 'composition') && !hidden),
    )
    return { list, all: new Set(list) }
  },
)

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
    // The depth limit also ends the search if compositions contain each other.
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
  if (item.type !== 'video') return []
  const src = lookup.resolveItemSrc(item)
  return src ? [{ item, src, seconds: itemPictureTimeAt(item, frame, fps, { keyframes }) }] : []
}

/**
 * Handing out the same array for a composition matters beyond the saved work: the windows below
 * are looked up by that array, and a fresh one would miss them at each frame.
 */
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
  // One entry is kept for an array of tracks; another list of transitions, even with equal
  // contents, builds the windows anew and replaces it.
  if (known?.transitions === transitions) return known.windows
  const items = tracks.flatMap((track) => track.items)
  const windows = buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
  windowsByTracks.set(tracks, { transitions, windows })
  return windows
}
